/*
 * Puts a copy of a new picture in the place of an archived one. The copy is made in an incoming
 * folder and examined first, so a refusal there leaves the archived file untouched. runSwap then
 * gets two steps: swapIn trashes the old file, moves the copy in and updates the record, taking
 * the moves back when one of these fails, and renewPreviews replaces thumbnail and proxy. The
 * vector comes last. A failure to renew previews or vector is logged, and the replacement stands.
 */
import { relative } from "node:path";
import { copyAsWritable } from "@main/lib/files";
import { embeddingService } from "@main/services/embedding";
import { ingestRepository } from "@main/services/ingest";
import {
  assertRootExists,
  codePathOf,
  moveLibraryFileToTrash,
  moveWithoutOverwrite,
  removeQuietly,
  type TrashResult,
  withIncomingFolder,
} from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { proxyService } from "@main/services/proxy";
import { runSwap, type SwapNote, settleInterruptedSwap } from "@main/services/swap";
import { thumbnailService } from "@main/services/thumbnail";
import { AppError, errorMessage } from "@shared/errors";
import type { ImageDetail } from "@shared/types";
import { inTurn, requireRoot, restoreArchivedFile } from "../archived-files";
import { thumbPathFor } from "../image-paths";
import { requireImage } from "../image-row-repo";
import { ensureDetailProxy } from "../listing/detail";
import { examineCopy, planReplacement, type Replacement } from "./replacement-checks";
import { recordReplacement } from "./replacement-repo";

/** Gives the image a copy of another file. It keeps its id, item codes, labels and metadata. */
export function replaceImage(id: number, newFilePath: string): Promise<ImageDetail> {
  // The record is read within the turn, so a second replacement of the same image starts from the
  // path and hash that the first one stored.
  return inTurn(async () => {
    const image = requireImage(id);
    const root = await requireRoot();
    await settleInterruptedSwap();
    const replacement = await planReplacement(root, image, newFilePath);

    await withIncomingFolder(root, async (newCopyPath) => {
      const copy = newCopyPath();
      await copyAsWritable(newFilePath, copy);
      const thumbnail = await examineCopy(copy, replacement);
      await runSwap(root, noteOf(replacement), {
        commit: () => swapIn(copy, replacement),
        complete: () => renewPreviews(replacement, thumbnail),
      });
    });

    await renewVector(replacement);
    logInfo("MAIN", `[gallery] 图片已替换 ${image.name}: ${image.filePath} -> ${replacement.file.filePath}`);
    return ensureDetailProxy(id);
  });
}

function noteOf({ root, image, file, bucket }: Replacement): SwapNote {
  // Relative to the root, like the file paths in the note.
  const thumbPath = relative(root, thumbPathFor(image));
  return {
    filePath: file.filePath,
    fileHash: file.fileHash,
    thumbPath,
    old: { filePath: image.filePath, bucket },
  };
}

/**
 * Has no await between trashing the old file and updating the record, so no other request is
 * answered while the two disagree.
 */
function swapIn(copy: string, replacement: Replacement): void {
  const { root, image, file, target } = replacement;
  // The drive may have gone during the copy, and its empty mount point would take the new file.
  assertRootExists(root);
  const oldFile = trashOldFile(replacement);
  try {
    moveWithoutOverwrite(copy, target);
  } catch (error) {
    throw undo(oldFile, "替换写盘失败", error);
  }
  try {
    recordReplacement(image, file);
  } catch (error) {
    // The new file must go first: with an unchanged extension it holds the very path to which undo
    // returns the old one.
    removeQuietly(target);
    throw undo(oldFile, "替换后更新图库记录失败", error);
  }
}

function trashOldFile({ root, bucket, image: { name, filePath } }: Replacement): TrashResult {
  const originalRelPath = codePathOf({ name, file_path: filePath });
  const move = moveLibraryFileToTrash(root, filePath, bucket, { kind: "replace", originalRelPath });
  // A missing old file is no obstacle, so a lost picture can be replaced, and undo then has
  // nothing to put back. Other reasons stop the swap before the copy is moved in.
  if (move.trashed || move.reason === "missing") return move;
  const cause = move.error ? `（${move.error}）` : "";
  throw new AppError("E_FS_WRITE", `旧图片无法归档，已中止替换：${move.reason}${cause}`);
}

/** Puts the old file back and gives the error to fail with. */
function undo(oldFile: TrashResult, failure: string, cause: unknown): AppError {
  const isStranded = oldFile.trashed && !restoreArchivedFile(oldFile.trashPath, oldFile.abs);
  const note = isStranded ? `；旧图未能自动还原，已保留在回收站 ${oldFile.trashPath}，请手动恢复` : "";
  return new AppError("E_FS_WRITE", `${failure}${note}：${errorMessage(cause)}`);
}

/** An image left "pending" is embedded by the next inventory or rebuild. */
async function renewVector({ image, target }: Replacement): Promise<void> {
  // Without a model the image stays "pending", as recordReplacement left it.
  if (!embeddingService.getCapability().available) return;
  try {
    ingestRepository.saveVector(image.id, await embeddingService.embedFile(target));
  } catch (error) {
    logWarn("MAIN", `[gallery] 替换后向量计算失败 ${image.name}: ${errorMessage(error)}`);
  }
}

async function renewPreviews({ root, image, target }: Replacement, thumbnail: Buffer): Promise<void> {
  try {
    await thumbnailService.write(thumbnail, thumbPathFor(image));
    // image is the record as read before the swap, so this hash is the old picture's, while ensure
    // works from the new file.
    await proxyService.remove(root, image.fileHash);
    await proxyService.ensure(root, target);
  } catch (error) {
    logWarn("MAIN", `[gallery] 替换后重建缩略图/代理图失败 ${image.name}: ${errorMessage(error)}`);
  }
}
