// Where downloaded models live.

import { readdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { firstRegularFile } from "@main/lib/files";
import { fileNameOf } from "@shared/filename";
import { shell } from "@shell/index";

const MODEL_FOLDERS = ["models", "superres", "removebg", "segment"] as const;
type ModelFolder = (typeof MODEL_FOLDERS)[number];

/** Follows a model's file name for as long as it is being downloaded. */
export const UNFINISHED_SUFFIX = ".tmp";

export function modelFolder(name: ModelFolder): string {
  return join(shell.info.userDataDir, name);
}

/**
 * The file that a setting names, else the default one. Settings hold whole paths, which a move to another
 * computer or user name breaks, so the same file name beside the default one comes before it.
 */
export function findChosenModel(storedPath: string, defaultPath: string): Promise<string | null> {
  const moved = join(dirname(defaultPath), fileNameOf(storedPath));
  return firstRegularFile([storedPath, moved, defaultPath]);
}

/** For the start-up: a quit in the middle of a download leaves up to some hundred megabytes. Never fails. */
export async function purgeUnfinishedDownloads(): Promise<void> {
  for (const folder of MODEL_FOLDERS.map(modelFolder)) {
    const names = await readdir(folder).catch(() => []);
    const unfinished = names.filter((name) => name.endsWith(UNFINISHED_SUFFIX));
    await Promise.allSettled(unfinished.map((name) => rm(join(folder, name))));
  }
}
