// The database may be a backup that is older than the library. It then counts less than was given out, and a
// code that is printed on a product would come a second time.

import { type ArchiveHierarchy, ingestRepository } from "@main/services/ingest";
import { libraryService } from "@main/services/library";
import { highestFilelessSeq } from "./fileless";
import { findHighestOnDisk } from "./files";

/** Comes before item codes are drawn: lifts the group's count above every code that the library has seen. */
export async function countUsedCodes(target: ArchiveHierarchy): Promise<void> {
  // A design can be reused without the library's drive. One that is only slow to wake up is waited for.
  const root = await libraryService.existingRoot().catch(() => null);
  if (!root) return;

  const { store, category, group } = target;
  const highest = Math.max(await findHighestOnDisk(root, target), highestFilelessSeq(root, target));
  ingestRepository.advanceGroupSeq(store.id, category.id, group, highest);
}
