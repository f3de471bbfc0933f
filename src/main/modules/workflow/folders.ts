// Below the user's data: "workflow-runs", in it a folder for each run, and in that one for each node.

import { mkdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { readFolder } from "@main/lib/folder";
import { localNow } from "@main/lib/local-time";
import { isPathInside } from "@main/services/lan-path-guard";
import { errorCode } from "@shared/errors";
import type { WorkflowNodeDef } from "@shared/types";
import { shell } from "@shell/index";
import { assertFolderSafeNodes, nodeDirName, runDirName } from "./rules";

const KEPT_RUN_DIRS = 20;

/** Never one that exists: the second run of a second gets "-2". */
export async function createRunDir(workflowName: string): Promise<string> {
  const plainPath = join(runsRoot(), runDirName(localNow(), workflowName));
  await mkdir(runsRoot(), { recursive: true });
  for (let number = 1; ; number++) {
    const path = number === 1 ? plainPath : `${plainPath}-${number}`;
    try {
      await mkdir(path);
      return path;
    } catch (error) {
      if (errorCode(error) !== "EEXIST") throw error;
    }
  }
}

/** Empty, because whatever an earlier attempt left in it would flow on to the next node. */
export async function createNodeDir(
  runDir: string,
  position: number,
  node: WorkflowNodeDef,
): Promise<string> {
  // A preset of an earlier version was stored unchecked.
  assertFolderSafeNodes([node]);
  const path = join(runDir, nodeDirName(position, node));
  await rm(path, { recursive: true, force: true });
  await mkdir(path, { recursive: true });
  return path;
}

/** Keeps the newest twenty, and any older one that holds something which is still needed. */
export async function removeOldRunDirs(needed: readonly string[]): Promise<void> {
  // Old runs only take up space, which is no reason to fail.
  const contents = await readFolder(runsRoot()).catch(() => null);
  const folders: { path: string; modifiedAt: number }[] = [];
  for (const name of contents?.folders ?? []) {
    const path = join(runsRoot(), name);
    const stats = await stat(path).catch(() => null);
    if (stats) folders.push({ path, modifiedAt: stats.mtimeMs });
  }

  folders.sort((a, b) => b.modifiedAt - a.modifiedAt);
  for (const { path } of folders.slice(KEPT_RUN_DIRS)) {
    const isNeeded = needed.some((folder) => isPathInside(folder, path));
    if (!isNeeded) await rm(path, { recursive: true, force: true }).catch(() => {});
  }
}

function runsRoot(): string {
  return join(shell.info.userDataDir, "workflow-runs");
}
