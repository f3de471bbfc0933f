// Two computers that write one library folder give out the same codes and move each other's files. So each that
// has it open keeps a small file in it, and renews that as long as it runs.

import { createHash } from "node:crypto";
import { mkdir, rm, writeFile } from "node:fs/promises";
import { hostname } from "node:os";
import { join } from "node:path";
import { ipcEvents } from "@main/ipc";
import { createFileInFolder, pathExists } from "@main/lib/files";
import { readFolderIfThere } from "@main/lib/folder";
import { patiently } from "@main/lib/patience";
import { readStoredFields } from "@main/lib/stored-json";
import { connectionState, holdsHostCopy } from "@main/services/connection-state";
import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import { shell } from "@shell/index";
import { libraryService } from "./library-service";
import { OWN_FOLDER, ownLibraryFile } from "./own-folder";
import { isRootPresent } from "./root-presence";

const RENEWED_EVERY_MS = 60_000;
/** After a crash, or when the other computer sleeps. */
const FORGOTTEN_AFTER_MS = 3 * RENEWED_EVERY_MS;
const MARK = /^open-[0-9a-f]{12}\.json$/;
/** Asked once: a Mac gets another name in each network. */
const COMPUTER = hostname();

interface Sighting {
  computer: string;
  time: number;
  /** When the mark was last seen to change, by the clock that starts with this program. */
  changedAt: number;
}

/** A look that goes on after the closing would leave its mark behind. */
const inTurn = limitConcurrency(1);
let timer: NodeJS.Timeout | undefined;
/** The library that the user wants to write whoever else has it open. */
let sharedOnPurpose: string | null = null;
let markedRoot: string | null = null;
/** By the path of the mark. */
const lastSeen = new Map<string, Sighting>();

export async function openLibrary(): Promise<void> {
  await patiently(makeOwnFolder().then(lookForOthers));
  timer ??= setInterval(lookForOthers, RENEWED_EVERY_MS).unref();
}

export async function closeLibrary(): Promise<void> {
  clearInterval(timer);
  timer = undefined;
  await patiently(inTurn(leaveMarkedRoot));
}

export async function openLibraryAnyway(): Promise<void> {
  sharedOnPurpose = libraryService.root();
  await lookForOthers();
}

/** The names of the other computers that may be writing the library now. */
export async function otherComputersIn(root: string): Promise<string[]> {
  const { files } = await readFolderIfThere(join(root, OWN_FOLDER));
  return files
    .filter((name) => MARK.test(name))
    .map((name) => ownLibraryFile(root, name))
    .filter((path) => path !== markIn(root))
    .map(lookAt)
    .filter((seen) => seen !== undefined)
    .filter(isRenewed)
    .map(({ computer }) => computer);
}

/** Only at the opening: on an unplugged drive the folder must not come into being. */
async function makeOwnFolder(): Promise<void> {
  const root = ownRoot();
  if (root && (await isRootPresent(root))) await mkdir(join(root, OWN_FOLDER)).catch(() => {});
}

function lookAt(path: string): Sighting | undefined {
  const last = lastSeen.get(path);
  const { computer, time } = readStoredFields(path);
  // It is just being removed, or held by another program.
  if (typeof time !== "number") return last;
  const changedAt = last && last.time !== time ? performance.now() : (last?.changedAt ?? -Infinity);
  const seen = { computer: String(computer), time, changedAt };
  lastSeen.set(path, seen);
  return seen;
}

/** The clocks of two computers may be hours apart. Then only a change shows that a mark is still renewed. */
function isRenewed({ time, changedAt }: Sighting): boolean {
  return (
    Math.abs(Date.now() - time) < FORGOTTEN_AFTER_MS || performance.now() - changedAt < FORGOTTEN_AFTER_MS
  );
}

/** Only a computer that may write leaves its mark. Another one that insists thereby asks this one to stop. */
function lookForOthers(): Promise<void> {
  return inTurn(async () => {
    const root = ownRoot();
    if (root !== markedRoot) await leaveMarkedRoot();
    if (!root || !(await pathExists(join(root, OWN_FOLDER)))) return announce(null);

    try {
      const [other = null] = root === sharedOnPurpose ? [] : await otherComputersIn(root);
      announce(other);
      if (other) return await leaveMarkedRoot();
      markedRoot = root;
      const mark = JSON.stringify({ computer: COMPUTER, time: Date.now() });
      await createFileInFolder(markIn(root), (tempPath) => writeFile(tempPath, mark));
    } catch (error) {
      logWarn("MAIN", `[library] 无法标记图库正在使用 ${root}: ${errorMessage(error)}`);
    }
  });
}

/** After another folder was chosen, or this machine became a partner, others may have it at once. */
async function leaveMarkedRoot(): Promise<void> {
  if (markedRoot) await rm(markIn(markedRoot), { force: true }).catch(() => {});
  markedRoot = null;
}

/** On a partner the folder here lies idle. */
function ownRoot(): string | null {
  return libraryService.isConfigured() && !holdsHostCopy() ? libraryService.root() : null;
}

function announce(computer: string | null): void {
  if (computer === connectionState.libraryOpenOn) return;
  connectionState.libraryOpenOn = computer;
  ipcEvents.emit("library:open-elsewhere", { computer });
}

/** Of this computer and data folder, so that a start after a crash finds its own. */
function markIn(root: string): string {
  const owner = createHash("sha256").update(`${COMPUTER}\n${shell.info.userDataDir}`).digest("hex");
  return ownLibraryFile(root, `open-${owner.slice(0, 12)}.json`);
}
