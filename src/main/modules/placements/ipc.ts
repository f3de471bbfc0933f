/*
 * Wires two request channels to the placement repository: the precheck goes straight to it, while
 * a reuse runs inside writeToLibrary.
 */
import { ipcHandle } from "@main/ipc";
import { ingestRepository } from "@main/services/ingest";
import { writeToLibrary } from "@main/services/task";
import { countUsedCodes, rememberFilelessCodes } from "@main/services/used-codes";
import type { ReuseResult } from "@shared/types";
import { type PlacementTarget, placementRepository } from "./repository";

export function registerPlacementsIpc(): void {
  ipcHandle("placements:precheck", ({ imageIds, ...target }) =>
    placementRepository.precheck(imageIds, target),
  );
  ipcHandle("placements:reuse", ({ imageIds, ...target }) => writeToLibrary(() => reuse(imageIds, target)));
}

async function reuse(imageIds: number[], target: PlacementTarget): Promise<ReuseResult> {
  const hierarchy = ingestRepository.findHierarchyOf(target.groupId);
  // Must be done before the repository draws numbers. Without a hierarchy the count is skipped,
  // and the repository's own check of the target still follows.
  if (hierarchy) await countUsedCodes(hierarchy);
  const result = placementRepository.reuse(imageIds, target);
  rememberFilelessCodes(result.codes);
  return result;
}
