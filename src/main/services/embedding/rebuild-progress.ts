/** How far a rebuild of the library's vectors has come, so that it goes on there after others, a cancel or an exit. */
import { storedRecord } from "@main/lib/stored-json";
import { settingsService } from "@main/services/settings";
import { SETTING_KEYS } from "@shared/constants";
import { isSameSpace, type VectorSpace } from "./spec-version";

export interface RebuildProgress extends VectorSpace {
  /** Images are taken by rising id. */
  lastId: number;
  rebuilt: number;
  failed: number;
}

/** Null when none has begun towards this space, or when another model's vectors may have come between. */
export function readRebuildProgress(target: VectorSpace): RebuildProgress | null {
  const stored = storedRecord<RebuildProgress>(settingsService.get(SETTING_KEYS.vectorRebuild));
  return stored && isSameSpace(stored, target) ? stored : null;
}

export function saveRebuildProgress(progress: RebuildProgress): void {
  settingsService.set(SETTING_KEYS.vectorRebuild, JSON.stringify(progress));
}

export function forgetRebuildProgress(): void {
  if (settingsService.get(SETTING_KEYS.vectorRebuild)) settingsService.set(SETTING_KEYS.vectorRebuild, "");
}
