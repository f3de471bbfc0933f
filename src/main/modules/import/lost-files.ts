// An archived design whose file is missing. Its record still has the item code, the title, the labels and the
// vector, so that an import of the same picture only brings the file back.

import { lstat } from "node:fs/promises";
import { renewThumbnailOf, syncService } from "@main/modules/inventory";
import type { ImageFileRow } from "@main/services/ingest";
import { libraryService, moveWithoutOverwrite, resolveLibraryFile } from "@main/services/library";
import type { TaskContext } from "@main/services/task";
import { AppError, errorCode } from "@shared/errors";
import type { ImportSummary } from "@shared/types";
import type { HashedFile, Intake } from "./intake";

/** Looks through the library once in a run, and only when a file isn't at its place. */
export class LostFiles {
  private missing: Promise<Set<number>> | null = null;

  constructor(private readonly ctx: TaskContext) {}

  async has(image: ImageFileRow): Promise<boolean> {
    if (!(await isAway(image))) return false;
    this.missing ??= syncService.findMissing(this.ctx);
    return (await this.missing).has(image.id);
  }
}

/** Whether there is certainly nothing at the file's place. */
export async function isAway({ file_path }: ImageFileRow): Promise<boolean> {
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
  summary.broughtBack = (summary.broughtBack ?? 0) + 1;
  summary.importedNames.push(lost.name);
}
