import { readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomicallySync } from "@main/lib/files";
import { removeQuietly } from "@main/services/library";
import { thumbnailService } from "@main/services/thumbnail";
import { type SwapNote, withNote } from "./note";

interface Steps<T> {
  /**
   * Moves the files and then commits the record, or undoes its moves and throws. Synchronous, so that no
   * other request finds the record and its file apart.
   */
  commit(): T;
  /** Makes what follows from the new file, such as its thumbnail. */
  complete(committed: T): Promise<void>;
}

/** Puts a file into the archive under a record, in such a way that a kill at any point can be mended. */
export function runSwap<T>(root: string, note: SwapNote, { commit, complete }: Steps<T>): Promise<void> {
  return withNote(note, () => complete(withoutThumbnails(join(root, note.thumbPath), commit)));
}

/** The old ones go first: the inventory repairs a missing thumbnail, but never one of the wrong picture. */
function withoutThumbnails<T>(thumbPath: string, commit: () => T): T {
  const paths = [thumbPath, thumbnailService.legacyThumbPath(thumbPath)].filter((path) => path !== null);
  const waysBack = paths.map(takeAway);
  try {
    return commit();
  } catch (error) {
    for (const putBack of waysBack) putBack();
    throw error;
  }
}

/** Returns the function that puts the file back. */
function takeAway(path: string): () => void {
  const bytes = quietly(() => readFileSync(path));
  removeQuietly(path);
  return () => bytes && quietly(() => writeFileAtomicallySync(path, bytes));
}

function quietly<T>(attempt: () => T): T | undefined {
  try {
    return attempt();
  } catch {
    return undefined;
  }
}
