import { basename, join, parse, relative } from "node:path";
import { localNow } from "@main/lib/local-time";
import { makeWorkingCopy, type WorkingCopy } from "@main/lib/working-copy";
import { dbService } from "@main/services/db";
import { embeddingService } from "@main/services/embedding";
import { hashService } from "@main/services/hash";
import { type ImageContent, ingestRepository } from "@main/services/ingest";
import {
  entryAt,
  isSkippedName,
  isSupportedImageName,
  libraryService,
  moveWithoutOverwrite,
  resolveLibraryFile,
  splitLibraryPath,
  toStoredPath,
} from "@main/services/library";
import { logInfo, logWarn } from "@main/services/logger";
import { thumbnailService } from "@main/services/thumbnail";
import { countUsedCodes } from "@main/services/used-codes";
import { AppError, errorMessage } from "@shared/errors";
import { chooseDestination, type Destination, findClaim, isClaimTaken } from "./destination";

/**
 * Archives a file that lies in the library without a record, under the item code in its name if that is free.
 * Returns the rename, if there was one. A crash at any point leaves the file for the next scan to find.
 */
export async function registerFile(requestedPath: string): Promise<{ from: string; to: string } | null> {
  const root = await libraryService.existingRoot();
  const { relPath, sizeBytes } = requireArchiveFile(root, requestedPath);
  const claim = findClaim(relPath);
  // A picture that does not open whole fails here.
  const picture = await makeWorkingCopy(join(root, relPath));
  const {
    autoOrient: { width, height },
    format,
  } = picture.header;
  const hash = await hashService.sha256(join(root, relPath));
  if (isClaimTaken(root, relPath, claim)) await countUsedCodes(claim);

  // Nothing is awaited from the checks to the commit: a second request may be registering the same file.
  const original = ingestRepository.findByHash(hash);
  if (original) {
    throw new AppError("E_DUPLICATE_CODE", `文件已入库：与 ${original.name} 是同一张图`);
  }
  if (ingestRepository.findByPath(relPath))
    throw new AppError("E_DUPLICATE_CODE", "文件已入库（路径已登记）");
  const destination = chooseDestination(root, relPath, claim);
  const imageId = moveAndRecord(root, relPath, destination, { hash, width, height, format, sizeBytes });

  // The file may have moved meanwhile, and the recognition may look at it once more.
  await addVector(imageId, { ...picture, source: join(root, destination.filePath) }, relPath);
  await addThumbnail(root, destination, relPath);
  const stem = parse(relPath).name;
  return stem === destination.name ? null : { from: stem, to: destination.name };
}

/** The path comes from a page. Only what a scan could report passes: thumbnails bear item codes too. */
function requireArchiveFile(root: string, requestedPath: string): { relPath: string; sizeBytes: number } {
  const path = resolveLibraryFile(root, requestedPath);
  if (path === null || splitLibraryPath(requestedPath).some(isSkippedName)) {
    throw new AppError("E_FS_BAD_PATH", "路径非法或不在归档目录内，无法补录");
  }
  const entry = entryAt(path);
  if (!entry?.isFile()) throw new AppError("E_FS_NOT_FOUND", "文件不存在");
  if (!isSupportedImageName(path)) throw new AppError("E_PARAM", "命名不符合规范，无法补录");
  return { relPath: toStoredPath(relative(root, path)), sizeBytes: entry.size };
}

function moveAndRecord(
  root: string,
  relPath: string,
  destination: Destination,
  content: ImageContent,
): number {
  if (destination.filePath === relPath) return writeRecords(destination, content);

  const [source, target] = [join(root, relPath), join(root, destination.filePath)];
  if (entryAt(target)) throw new AppError("E_STATE", "目标路径已被占用，补录中止");
  moveWithoutOverwrite(source, target);
  try {
    return writeRecords(destination, content);
  } catch (error) {
    try {
      moveWithoutOverwrite(target, source);
    } catch (undoError) {
      logWarn(
        "MAIN",
        `[sync] 补录失败后回滚文件落点失败 ${destination.filePath}: ${errorMessage(undoError)}`,
      );
    }
    throw error;
  }
}

function writeRecords(destination: Destination, content: ImageContent): number {
  const { store, category, group, groupCode, seq, name, filePath } = destination;
  return dbService.transaction(() => {
    const imageId = ingestRepository.insertImportedImage({
      storeId: store.id,
      categoryId: category.id,
      groupId: group.id,
      seq,
      name,
      originalFilename: basename(filePath),
      filePath,
      ...content,
      importedAt: localNow(),
    });
    ingestRepository.advanceGroupSeq(store.id, category.id, group, seq);
    // A name without a group code can land in a group that has one. It uses up the number in both counts.
    if (!groupCode) ingestRepository.advanceGroupSeq(store.id, category.id, { ...group, code: null }, seq);
    return imageId;
  });
}

async function addVector(imageId: number, picture: WorkingCopy, relPath: string): Promise<void> {
  if (!embeddingService.getCapability().available) return;
  try {
    ingestRepository.saveVector(imageId, await embeddingService.embedWorkingCopy(picture));
  } catch (error) {
    logWarn("MAIN", `[sync] 补录向量失败 ${relPath}: ${errorMessage(error)}`);
  }
}

async function addThumbnail(root: string, destination: Destination, relPath: string): Promise<void> {
  const { store, category, name, filePath } = destination;
  const thumbnail = thumbnailService.thumbPath(root, store.code, category.code, name);
  try {
    await thumbnailService.renew(join(root, filePath), thumbnail);
    logInfo("MAIN", `[sync] 补录缩略图完成 ${relPath} -> ${thumbnail}`);
  } catch (error) {
    logWarn("MAIN", `[sync] 补录缩略图失败 ${relPath}: ${errorMessage(error)}`);
  }
}
