import { dbService } from "@main/services/db";
import { type ImageFileRow, ingestRepository } from "@main/services/ingest";
import {
  codePathOf,
  moveLibraryFileToTrash,
  moveWithoutOverwrite,
  removeQuietly,
  type TrashResult,
  takeOutOfTrash,
} from "@main/services/library";
import { describeError, logError, logWarn } from "@main/services/logger";
import { AppError, errorMessage } from "@shared/errors";
import { type Arrival, insertRecord } from "./destination";

/**
 * Puts a new image in the place of `old`, or into an empty slot, and returns its id. The files are moved
 * inside the transaction: an old file that another program holds open then leaves everything as it was,
 * instead of a new record beside the old picture.
 */
export function swapImage(
  root: string,
  bucket: string,
  arrival: Arrival,
  old: ImageFileRow | undefined,
): number {
  const { store, category, group, seq } = arrival.destination;
  const files = new FileSwap(root, bucket, arrival);
  try {
    return dbService.transaction(() => {
      if (old) ingestRepository.deleteImageRecord(old.id);
      const imageId = insertRecord(arrival);
      ingestRepository.advanceGroupSeq(store.id, category.id, group, seq);

      if (old) files.trashOldFile(old);
      files.trashUnregisteredFile();
      files.moveNewFileIn();
      return imageId;
    });
  } catch (error) {
    const stranded = files.undo();
    if (stranded.length === 0) throw error;
    throw new AppError(
      "E_FS_WRITE",
      `${errorMessage(error)}；原文件未能移回，请从回收站恢复：${stranded.join("、")}`,
    );
  }
}

/** The moves of one replacement, and the way back. */
class FileSwap {
  private readonly trashed: { abs: string; trashPath: string }[] = [];
  private isNewFileIn = false;

  constructor(
    private readonly root: string,
    private readonly bucket: string,
    private readonly arrival: Arrival,
  ) {}

  trashOldFile(old: ImageFileRow): void {
    const result = this.trash(old.file_path, { originalRelPath: codePathOf(old), imageId: old.id });
    if (result.trashed || result.reason === "missing") return;
    if (result.reason === "failed") throw this.unfinished(new Error(`旧图归档失败（${result.error}）`));
    logWarn("MAIN", `[import] 旧图路径非法/越界，跳过归档（不触碰库外文件）: ${old.file_path}`);
  }

  /** Whatever lies at the target once the old file has gone has no record, such as a restored file. */
  trashUnregisteredFile(): void {
    const { relPath } = this.arrival.destination;
    const result = this.trash(relPath, { originalRelPath: relPath });
    if (result.trashed || result.reason === "missing") return;
    throw new AppError(
      "E_FS_WRITE",
      `目标路径已有未入库文件且归档失败（${result.error ?? result.reason}），已中止`,
    );
  }

  moveNewFileIn(): void {
    try {
      moveWithoutOverwrite(this.arrival.incoming.copyPath, this.arrival.destination.absPath);
      this.isNewFileIn = true;
    } catch (error) {
      throw this.unfinished(error);
    }
  }

  /** Returns the paths of the files that had to stay in the trash. */
  undo(): string[] {
    if (this.isNewFileIn) removeQuietly(this.arrival.destination.absPath);
    const stranded: string[] = [];
    for (const { abs, trashPath } of this.trashed) {
      try {
        takeOutOfTrash(trashPath, abs);
      } catch (error) {
        stranded.push(trashPath);
        logWarn("MAIN", `[import] 预归档文件回滚失败 ${trashPath}: ${errorMessage(error)}`);
      }
    }
    return stranded;
  }

  private trash(relPath: string, origin: { originalRelPath: string; imageId?: number }): TrashResult {
    const result = moveLibraryFileToTrash(this.root, relPath, this.bucket, { kind: "replace", ...origin });
    if (result.trashed) this.trashed.push(result);
    return result;
  }

  private unfinished(cause: unknown): AppError {
    const { file, incoming, destination } = this.arrival;
    const { message, stack } = describeError(cause);
    const paths = `临时文件 ${incoming.copyPath}，目标 ${destination.absPath}`;
    logError("MAIN", `[import] 批量替换文件收尾失败 ${file.filename}: ${message}（${paths}）`, stack);
    return new AppError("E_FS_WRITE", `文件收尾失败：${message}`);
  }
}
