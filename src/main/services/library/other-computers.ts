// Two computers that write one library folder give out the same codes and move each other's files. So each that
// has it open keeps a small file in it, and renews that as long as it runs.

import { createHash } from "node:crypto";
import { mkdir, readdir, rm } from "node:fs/promises";
import { hostname } from "node:os";
import { join } from "node:path";
import { ipcEvents } from "@main/ipc";
import { pathExists, writeFileAtomically } from "@main/lib/files";
import { readStoredFields } from "@main/lib/stored-json";
import { connectionState, holdsHostCopy } from "@main/services/connection-state";
import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import { libraryService } from "./library-service";
import { OWN_FOLDER, ownLibraryFile } from "./own-folder";
import { isRootPresent } from "./root-presence";

const RENEWED_EVERY_MS = 60_000;
/** After a crash, or when the other computer sleeps. */
const FORGOTTEN_AFTER_MS = 3 * RENEWED_EVERY_MS;
const MARK = /^open-[0-9a-f]{12}\.json$/;

let timer: NodeJS.Timeout | undefined;
/** The library that the user wants to write whoever else has it open. */
let sharedOnPurpose: string | null = null;
let markedRoot: string | null = null;
/** What each mark of another computer said at the last look, and when it was last seen to change. */
const lastSeen = new Map<string, { time: number; changedAt: number }>();

export async function openLibrary(): Promise<void> {
  const root = ownRoot();
  // Only here: on an unplugged drive the folder must not come into being.
  if (root && (await isRootPresent(root))) await mkdir(join(root, OWN_FOLDER)).catch(() => {});
  await lookForOthers();
  timer ??= setInterval(lookForOthers, RENEWED_EVERY_MS).unref();
}

export async function closeLibrary(): Promise<void> {
  clearInterval(timer);
  timer = undefined;
  await leaveMarkedRoot();
}

export async function openLibraryAnyway(): Promise<void> {
  sharedOnPurpose = libraryService.root();
  await lookForOthers();
}

/** The names of the other computers that may be writing the library now. */
export async function otherComputersIn(root: string): Promise<string[]> {
  const names = await readdir(join(root, OWN_FOLDER)).catch(() => []);
  return names
    .filter((name) => MARK.test(name))
    .map((name) => ownLibraryFile(root, name))
    .filter((path) => path !== markIn(root))
    .map((path) => ({ path, fields: readStoredFields(path) }))
    .filter(({ path, fields }) => isRenewed(path, Number(fields.time)))
    .map(({ fields }) => String(fields.computer));
}

/** The clocks of two computers may be hours apart. Then only a change shows that a mark is still renewed. */
function isRenewed(path: string, time: number): boolean {
  const now = performance.now();
  const last = lastSeen.get(path) ?? { time, changedAt: -Infinity };
  const changedAt = Object.is(last.time, time) ? last.changedAt : now;
  lastSeen.set(path, { time, changedAt });
  return Math.abs(Date.now() - time) < FORGOTTEN_AFTER_MS || now - changedAt < FORGOTTEN_AFTER_MS;
}

/** Only a computer that may write leaves its mark. Another one that insists thereby asks this one to stop. */
async function lookForOthers(): Promise<void> {
  const root = ownRoot();
  if (root !== markedRoot) await leaveMarkedRoot();
  if (!root || !(await pathExists(join(root, OWN_FOLDER)))) return announce(null);

  const [other = null] = root === sharedOnPurpose ? [] : await otherComputersIn(root);
  announce(other);
  try {
    if (other) return await leaveMarkedRoot();
    markedRoot = root;
    await writeFileAtomically(markIn(root), JSON.stringify({ computer: hostname(), time: Date.now() }));
  } catch (error) {
    logWarn("MAIN", `[library] 无法标记图库正在使用 ${root}: ${errorMessage(error)}`);
  }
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
  const owner = createHash("sha256").update(`${hostname()}\n${shell.info.userDataDir}`).digest("hex");
  return ownLibraryFile(root, `open-${owner.slice(0, 12)}.json`);
}
