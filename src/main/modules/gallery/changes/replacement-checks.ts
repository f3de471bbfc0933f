// Everything that can refuse a replacement before an archived file is touched.

import { stat } from "node:fs/promises";
import { basename, extname } from "node:path";
import { sharp } from "@main/lib/sharp";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import {
  assertOwnPicture,
  assertRootExists,
  entryAt,
  modernPath,
  pathKey,
  placeForNewPicture,
  resolveLibraryFile,
  trashBucketName,
} from "@main/services/library";
import { thumbnailService } from "@main/services/thumbnail";
import { MAX_IMAGE_SIZE_BYTES, SUPPORTED_FORMATS } from "@shared/constants";
import { AppError, errorMessage } from "@shared/errors";
import type { ImageRecord } from "@shared/types";
import type { ImageFile } from "./replacement-repo";

export interface Replacement {
  root: string;
  image: ImageRecord;
  /** What the record is to say afterwards. */
  file: ImageFile;
  /** The absolute form of `file.filePath`. */
  target: string;
  /** Of the trash, for the old file. */
  bucket: string;
}

export async function planReplacement(
  root: string,
  image: ImageRecord,
  source: string,
): Promise<Replacement> {
  const content = await inspectSource(source);
  if (ingestRepository.findByHashExcept(content.fileHash, image.id)) {
    throw new Error("新图片与库内其他图片重复，请先确认");
  }
  if (!resolveLibraryFile(root, image.filePath)) {
    throw new AppError("E_FS_BAD_PATH", `图片记录中的路径非法，已拒绝替换：${image.filePath.slice(0, 120)}`);
  }

  await assertOwnPicture(root, image.filePath);
  // The stored folder is kept as written: its group may have been renamed since.
  const folder = modernPath(image.filePath).replace(/[^/]*$/, "");
  const codePath = `${folder}${image.name}.${extensionOf(source)}`;
  const filePath = placeForNewPicture(codePath, { id: image.id, file_path: image.filePath });
  const target = resolveLibraryFile(root, filePath);
  if (!target) throw new AppError("E_FS_BAD_PATH", `替换后的目标路径非法：${filePath}`);
  // Such as an older version of this very design that was restored from the trash.
  if (pathKey(filePath) !== pathKey(image.filePath) && entryAt(target)) {
    throw new AppError("E_STATE", `图库中还有一张未登记的「${filePath}」。请先做一次「同步盘点」，再重试`);
  }
  return { root, image, file: { ...content, filePath }, target, bucket: trashBucketName("replace") };
}

/** Half a file has a sound header. Making the thumbnail, which is returned, decodes all of it. */
export async function examineCopy(copy: string, { root, file }: Replacement): Promise<Buffer> {
  if ((await hashService.sha256(copy)) !== file.fileHash) throw new Error("新图片在替换过程中被修改，请重试");
  try {
    return await thumbnailService.render(copy);
  } catch (error) {
    // When the drive has gone, the picture is not to blame.
    assertRootExists(root);
    throw new Error(`没有替换：${errorMessage(error)}`);
  }
}

async function inspectSource(source: string): Promise<Omit<ImageFile, "filePath">> {
  const stats = await stat(source).catch(() => null);
  if (!stats?.isFile()) throw new Error("新图片文件不存在");
  const extension = extensionOf(source);
  if (!SUPPORTED_FORMATS.includes(extension)) throw new Error(`不支持的图片格式：${extension || "未知"}`);
  if (stats.size > MAX_IMAGE_SIZE_BYTES) throw new Error("图片超过单张大小上限（50MB）");

  const {
    autoOrient: { width, height },
    format,
  } = await sharp(source).metadata();
  if (!width || !height) throw new Error("无法解析图片尺寸，文件可能已损坏");
  return {
    fileHash: await hashService.sha256(source),
    width,
    height,
    format: format || extension,
    sizeBytes: stats.size,
    originalFilename: basename(source),
  };
}

function extensionOf(path: string): string {
  return extname(path).slice(1).toLowerCase();
}
