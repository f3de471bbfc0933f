// After a kill the record decides: a swap that was committed is finished, any other is undone. Each step
// looks at what is really on the disk, so a second kill in here does no harm either.

import { readdir } from "node:fs/promises";
import { join, parse } from "node:path";
import { connectionState, holdsHostCopy } from "@main/services/connection-state";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import {
  codePathOf,
  entryAt,
  libraryService,
  moveLibraryFileToTrash,
  resolveLibraryFile,
  sweepLeftovers,
  TRASH_ROOT,
  takeOutOfTrash,
  trashBucketName,
} from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { thumbnailService } from "@main/services/thumbnail";
import { AppError, errorMessage } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import { type DeletionNote, discardNote, readLeftNote, type SwapNote } from "./note";

const inTurn = limitConcurrency(1);

/** A failure, such as an unplugged drive, leaves the matter to the next work that needs the library. */
export async function settleSwapAtStart(): Promise<void> {
  try {
    await settleInterruptedSwap();
  } catch (error) {
    logWarn("MAIN", `[library] 上次中断的入库或替换暂未恢复: ${errorMessage(error)}`);
  }
}

/** Comes before any work that trusts records and files to agree. */
export function settleInterruptedSwap(): Promise<void> {
  return inTurn(async () => {
    const note = readLeftNote();
    if (!note || !libraryService.isConfigured()) return;
    const root = await libraryService.existingRoot();
    // A host's records say nothing about this machine's files, and another computer may have mended them by now.
    if (holdsHostCopy() || connectionState.libraryOpenOn !== null) return;
    await ("filePaths" in note ? settleDeletion(root, note) : settleSwap(root, note));
    discardNote();
  });
}

async function settleDeletion(root: string, { filePaths, bucket }: DeletionNote): Promise<void> {
  for (const filePath of filePaths) await bringOldFileBack(root, { filePath, bucket });
  logWarn("MAIN", "[library] 上次的删除被中断，记录仍在的图片已从回收站移回");
}

async function settleSwap(root: string, note: SwapNote): Promise<void> {
  const isCommitted = ingestRepository.findByPath(note.filePath)?.file_hash === note.fileHash;
  if (!isCommitted && isPlaceTaken(note)) await trashNewFile(root, note);
  if (note.old) await bringOldFileBack(root, note.old);
  await renewThumbnail(root, note, isCommitted ? note.filePath : note.old?.filePath);
  await sweepLeftovers(root);
  logWarn("MAIN", `[library] 上次中断的入库或替换已${isCommitted ? "完成" : "撤销"}: ${note.filePath}`);
}

/**
 * Only then must the new file go. Otherwise it may be a sound design: a database that was copied during an
 * import and put back later knows nothing of how the import went on. The inventory offers it.
 */
function isPlaceTaken({ filePath }: SwapNote): boolean {
  return Boolean(ingestRepository.findByPath(filePath) ?? ingestRepository.findByName(parse(filePath).name));
}

/** It is only a copy, but its source may be gone by now. */
async function trashNewFile(root: string, { filePath, fileHash }: SwapNote): Promise<void> {
  const path = resolveLibraryFile(root, filePath);
  if (!path || !(await hasContent(path, fileHash))) return;

  const meta = { kind: "replace", originalRelPath: filePath } as const;
  const move = moveLibraryFileToTrash(root, filePath, trashBucketName("replace"), meta);
  if (!move.trashed) {
    throw new AppError("E_FS_WRITE", `上次中断的入库或替换无法撤销：${move.error ?? move.reason}`);
  }
}

async function bringOldFileBack(root: string, old: NonNullable<SwapNote["old"]>): Promise<void> {
  const record = ingestRepository.findByPath(old.filePath);
  const target = resolveLibraryFile(root, old.filePath);
  const bucketDir = join(root, TRASH_ROOT, old.bucket);
  if (!record || !target || entryAt(target) || !entryAt(bucketDir)) return;

  // In the bucket it has the name of its item code, or that name with a suffix.
  const { name } = parse(codePathOf(record));
  for (const filename of await readdir(bucketDir)) {
    const trashPath = join(bucketDir, filename);
    if (filename.startsWith(name) && (await hasContent(trashPath, record.file_hash))) {
      return takeOutOfTrash(trashPath, target);
    }
  }
}

async function renewThumbnail(root: string, { thumbPath }: SwapNote, filePath?: string): Promise<void> {
  const source = filePath && resolveLibraryFile(root, filePath);
  if (!source) return;
  try {
    await thumbnailService.renew(source, join(root, thumbPath));
  } catch (error) {
    logWarn("MAIN", `[library] 缩略图生成失败 ${filePath}: ${errorMessage(error)}`);
  }
}

async function hasContent(path: string, hash: string): Promise<boolean> {
  return entryAt(path)?.isFile() === true && (await hashService.sha256(path)) === hash;
}
