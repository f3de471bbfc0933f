import { compareNaturally, libraryService } from "@main/services/library";
import { filesLeftInPlace } from "@main/services/staging";
import type { ScannedFile } from "@shared/types";

/** The pictures on the folder's first level. Those that the system's disk had no room for are read in place. */
export async function listSources(folder: string): Promise<ScannedFile[]> {
  const { files } = await libraryService.scanImages(folder);
  return [...files, ...filesLeftInPlace(folder)].sort((a, b) => compareNaturally(a.filename, b.filename));
}
