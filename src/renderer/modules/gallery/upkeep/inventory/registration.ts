import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { runsOwnTask } from "@renderer/stores/task-store";
import { errorCode } from "@shared/errors";
import { rivalKey } from "@shared/rival-files";
import type { SyncApplySummary, SyncResolutions, SyncUnregisteredItem } from "@shared/types";

/** In item codes. A stop and other tools wait for the end of a piece, which takes some seconds. */
const PIECE_SIZE = 12;
const RETRY_MS = 1000;

export interface Outcome extends SyncApplySummary {
  /** The files that were chosen, and not reached before a stop or a failure. The next scan finds them again. */
  left: number;
}

/** How the user follows a long registration, and ends it between two pieces. */
export interface Watcher {
  isStopped: () => boolean;
  onProgress: (text: string) => void;
}

/**
 * Registers the files in pieces, between which other tools have their turn. All the other choices go with the first:
 * a record that is removed leaves its item code to a found file.
 */
export async function applyInPieces(
  choices: SyncResolutions,
  found: SyncUnregisteredItem[],
  watcher: Watcher,
): Promise<Outcome> {
  const [first = [], ...rest] = inPieces(choices.registerUnregistered, found);
  const total = choices.registerUnregistered.length;
  if (rest.length > 0) watcher.onProgress(`已处理 0 / ${total}`);
  const applied = await invoke("sync:apply", { ...choices, registerUnregistered: first });
  const outcome = { ...applied, left: total - first.length };

  // What has been registered is reported, whatever comes later.
  await attempt(async () => {
    for (const piece of rest) {
      const next = await registerInTurn(piece, `已处理 ${total - outcome.left} / ${total}`, watcher);
      if (!next) return;
      outcome.registered += next.registered;
      outcome.renamed.push(...next.renamed);
      outcome.failed.push(...next.failed);
      outcome.left -= piece.length;
    }
  });
  return outcome;
}

/** Rivals share a piece, because only the main process knows which of them is the oldest. */
function inPieces(paths: string[], found: SyncUnregisteredItem[]): string[][] {
  const chosen = new Set(paths);
  const places = new Map<string, number>();
  const pieces: string[][] = [];
  for (const { relPath, parsed } of found) {
    if (!chosen.has(relPath)) continue;
    const key = rivalKey(parsed);
    const place = places.get(key) ?? places.size;
    places.set(key, place);
    const index = Math.floor(place / PIECE_SIZE);
    pieces[index] = [...(pieces[index] ?? []), relPath];
  }
  return pieces;
}

/** Null once it is stopped. A tool that was begun meanwhile goes first. */
async function registerInTurn(
  registerUnregistered: string[],
  progress: string,
  { isStopped, onProgress }: Watcher,
): Promise<SyncApplySummary | null> {
  while (!isStopped()) {
    // Seen from here first, because the main process logs each refusal.
    const isToolRunning = runsOwnTask();
    onProgress(isToolRunning ? `${progress}，等其他任务完成后继续` : progress);
    try {
      if (!isToolRunning)
        return await invoke("sync:apply", { removeMissing: [], updateMoved: [], registerUnregistered });
    } catch (error) {
      if (errorCode(error) !== "E_TASK_RUNNING") throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
  }
  return null;
}
