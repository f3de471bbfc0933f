import { rm } from "node:fs/promises";
import { inBatches } from "@main/lib/in-batches";
import { yieldToEventLoop } from "@main/lib/time-slice";
import { dbService } from "@main/services/db";
import { ingestRepository } from "@main/services/ingest";
import { isPathInside } from "@main/services/lan-path-guard";
import {
  assertOwnPicture,
  assertRootExists,
  codePathOf,
  libraryService,
  moveLibraryFileToTrash,
  type TrashResult,
  trashBucketName,
} from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { proxyService } from "@main/services/proxy";
import { settleInterruptedSwap, withDeletionNote } from "@main/services/swap";
import { AppError, errorMessage } from "@shared/errors";
import type { IpcData } from "@shared/ipc";
import type { ImageRecord } from "@shared/types";
import { inTurn, restoreArchivedFile } from "../archived-files";
import { localRoot, type ThumbCtx, thumbCtx, thumbPathFor } from "../image-paths";
import { findImages } from "../image-row-repo";

type DeletionResult = IpcData<"images:delete">;

/**
 * A batch moves its files and deletes their records without a pause, all of them or none. Between batches
 * other requests are answered, and every record has its file.
 */
const BATCH_SIZE = 25;

/** Moves the files to the trash, then deletes the records. An image whose file will not move stays whole. */
export function deleteImages(ids: readonly number[]): Promise<DeletionResult> {
  return inTurn(() => new Deletion(localRoot()).run([...new Set(ids)]));
}

class Deletion {
  private readonly result: DeletionResult = { deleted: 0, withoutFile: 0, skipped: [] };
  private readonly bucket = trashBucketName("delete");
  private readonly thumbCtx: ThumbCtx | null = thumbCtx();

  /** Without a root only records are deleted. */
  constructor(private readonly root: string | null) {}

  async run(ids: readonly number[]): Promise<DeletionResult> {
    await settleInterruptedSwap();
    // Only here: when the drive goes later on, the answer must tell what has been deleted before.
    if (this.root) await libraryService.existingRoot();
    await this.assertOwnPictures(ids);
    for (let start = 0; start < ids.length; start += BATCH_SIZE) {
      const batch = findImages(ids.slice(start, start + BATCH_SIZE));
      const note = { filePaths: batch.map(({ filePath }) => filePath), bucket: this.bucket };
      const deleted = withDeletionNote(note, () => this.deleteBatch(batch));
      await Promise.all(deleted.map((image) => this.removePreviews(image)));
      await yieldToEventLoop();
    }
    return this.result;
  }

  /** Before the first batch, so that a refusal leaves everything as it was. */
  private async assertOwnPictures(ids: readonly number[]): Promise<void> {
    const { root } = this;
    if (!root) return;
    for (const batch of inBatches(ids, BATCH_SIZE)) {
      await Promise.all(findImages(batch).map(({ filePath }) => assertOwnPicture(root, filePath)));
    }
  }

  private deleteBatch(images: ImageRecord[]): ImageRecord[] {
    const moves = images.map((image) => ({ image, move: this.moveToTrash(image) }));
    const kept = moves
      .filter(({ move }) => !move.trashed && move.reason === "failed")
      .map(({ image }) => image);
    const doomed = images.filter((image) => !kept.includes(image));
    try {
      dbService.transaction(() => {
        for (const { id } of doomed) ingestRepository.deleteImageRecord(id);
      });
    } catch (error) {
      throw this.undo(
        moves.map(({ move }) => move),
        error,
      );
    }
    this.result.deleted += doomed.length;
    this.result.withoutFile += doomed.length - moves.filter(({ move }) => move.trashed).length;
    this.result.skipped.push(...kept.map(({ id }) => id));
    return doomed;
  }

  private moveToTrash({ id, name, filePath }: ImageRecord): TrashResult {
    if (!this.root) return { trashed: false, reason: "missing" };
    const originalRelPath = codePathOf({ name, file_path: filePath });
    const meta = { kind: "delete", originalRelPath, imageId: id } as const;
    const move = this.confirmed(moveLibraryFileToTrash(this.root, filePath, this.bucket, meta), this.root);
    if (move.trashed) {
      logInfo("MAIN", `[gallery] 图片已移入回收站 ${filePath} -> ${move.trashPath}`);
    } else if (move.reason === "unsafe") {
      logWarn("MAIN", `[gallery] 跳过非法/库外路径（仅删除记录）: ${filePath.slice(0, 160)}`);
    } else if (move.reason === "failed") {
      logWarn("MAIN", `[gallery] 原图归档失败，保留记录并跳过删除 ${filePath}: ${move.error ?? "未知错误"}`);
    }
    return move;
  }

  /** The drive may have gone since the batch began. Then no file is known to be missing. */
  private confirmed(move: TrashResult, root: string): TrashResult {
    if (move.trashed || move.reason === "failed") return move;
    try {
      assertRootExists(root);
      return move;
    } catch (error) {
      return { trashed: false, reason: "failed", error: errorMessage(error) };
    }
  }

  /** Puts the batch's files back and gives the error to fail with. */
  private undo(moves: TrashResult[], cause: unknown): AppError {
    let stranded = 0;
    for (const move of moves) {
      if (move.trashed && !restoreArchivedFile(move.trashPath, move.abs)) stranded++;
    }
    const { deleted } = this.result;
    const notes = [
      deleted > 0 ? `；此前已删除 ${deleted} 张` : "",
      stranded > 0 ? `；${stranded} 张原图未能自动还原，已保留在回收站，请手动恢复` : "",
    ];
    return new AppError("E_FS_WRITE", `删除图库记录失败${notes.join("")}：${errorMessage(cause)}`);
  }

  private async removePreviews(image: ImageRecord): Promise<void> {
    const path = thumbPathFor(image, this.thumbCtx);
    if (!this.root || !path || !isPathInside(path, this.root)) return;
    try {
      await rm(path, { force: true });
      await proxyService.remove(this.root, image.fileHash);
    } catch (error) {
      logWarn("MAIN", `[gallery] 删除缩略图失败 ${image.name}: ${errorMessage(error)}`);
    }
  }
}
