// A file and its record cannot change in one step. While they are being changed, a note in the user-data
// folder says what is going on, so that after a kill they can be brought together again.

import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { removeQuietly } from "@main/services/library";
import { shell } from "@shell/index";

/** The paths are relative to the library root. */
export interface SwapNote {
  /** Where the new file goes. */
  filePath: string;
  fileHash: string;
  thumbPath: string;
  /** Of the image that is replaced, with the trash bucket into which its file goes. */
  old?: { filePath: string; bucket: string };
}

/** The files of some records, on their way into one trash bucket. */
export interface DeletionNote {
  filePaths: string[];
  bucket: string;
}

/** There is only ever one: tasks, replacements and deletions take turns. */
let isUnderWay = false;

export async function withNote<T>(note: SwapNote, swap: () => Promise<T>): Promise<T> {
  writeFileSync(notePath(), JSON.stringify(note));
  isUnderWay = true;
  try {
    return await swap();
  } finally {
    isUnderWay = false;
    discardNote();
  }
}

export function withDeletionNote<T>(note: DeletionNote, deletion: () => T): T {
  try {
    writeFileSync(notePath(), JSON.stringify(note));
  } catch {
    // On a full disk the user must still be able to delete.
  }
  try {
    return deletion();
  } finally {
    discardNote();
  }
}

/** The note that a kill has left. Half a note counts as none: nothing is moved until it is whole. */
export function readLeftNote(): SwapNote | DeletionNote | null {
  try {
    return isUnderWay ? null : JSON.parse(readFileSync(notePath(), "utf8"));
  } catch {
    return null;
  }
}

export function discardNote(): void {
  removeQuietly(notePath());
}

function notePath(): string {
  return join(shell.info.userDataDir, "unfinished-swap.json");
}
