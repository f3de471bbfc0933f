// An archived design whose file is missing. Its record still has the item code, the title, the labels and the
// vector, so that an import of the same picture only brings the file back.

import { lstat } from "node:fs/promises";
import { renewThumbnailOf } from "@main/modules/inventory";
import type { ImageFileRow } from "@main/services/ingest";
import { libraryService, moveWithoutOverwrite, resolveLibraryFile } from "@main/services/library";
import { AppError, errorCode } from "@shared/errors";
import type { ImportSummary } from "@shared/types";
import type { HashedFile, Intake } from "./intake";

/** Whether the file is certainly missing. */
export async function isLost({ file_path }: ImageFileRow): Promise<boolean> {
  const absent = (error: unknown) => errorCode(error) === "ENOENT";
  return lstat(libraryService.absPath(file_path)).then(() => false, absent);
}

export async function bringBack(
  lost: ImageFileRow,
  file: HashedFile,
  intake: Intake,
  summary: ImportSummary,
): Promise<void> {
  const path = resolveLibraryFile(libraryService.root(), lost.file_path);
  if (!path) throw new AppError("E_FS_BAD_PATH", `「${lost.name}」的位置在图库之外，未入库`);

  moveWithoutOverwrite(await intake.copy(file), path);
  await renewThumbnailOf(lost, lost.file_path);
  summary.imported++;
  summary.importedNames.push(lost.name);
}
