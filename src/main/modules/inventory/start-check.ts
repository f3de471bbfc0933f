import { existsSync } from "node:fs";
import { join } from "node:path";
import { ingestRepository, type StoreCategoryPair } from "@main/services/ingest";
import { joinStoredPath, libraryService } from "@main/services/library";
import { settingsService } from "@main/services/settings";
import { SETTING_KEYS } from "@shared/constants";
import { errorMessage } from "@shared/errors";

/** One line for the user about each folder that has gone since the last start, or about the whole library. */
export async function findNewlyMissingFolders(): Promise<string[]> {
  let root: string;
  try {
    root = await libraryService.existingRoot();
  } catch (error) {
    return [errorMessage(error)];
  }
  const missing = ingestRepository
    .listStoreCategoryPairs()
    .filter((pair) => !isThere(root, pair))
    .map(
      (pair) =>
        `目录缺失: ${pair.store_name}(${pair.store_code}) / ${pair.category_name}(${pair.category_code})`,
    );
  // A seller who renamed a folder on purpose is told once, and not at every start.
  const told = settingsService.get(SETTING_KEYS.missingFoldersTold)?.split("\n") ?? [];
  settingsService.set(SETTING_KEYS.missingFoldersTold, missing.join("\n"));
  return missing.filter((line) => !told.includes(line));
}

/** After an inventory the designs may well be archived in a folder of another name. */
function isThere(root: string, { store_code, category_code, file_path }: StoreCategoryPair): boolean {
  return existsSync(join(root, store_code, category_code)) || existsSync(joinStoredPath(root, file_path));
}
