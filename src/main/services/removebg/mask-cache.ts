// A mask as the model gave it, kept so that a result can be tuned without the model. The file is five
// little-endian words (two of magic, the version, width and height), then one byte for each pixel.

import { readFile, writeFile } from "node:fs/promises";
import { createFileAtomically } from "@main/lib/files";
import type { Raster } from "@main/lib/raster";
import { logInfo } from "@main/services/logger";
import { errorCode, errorMessage } from "@shared/errors";
import type { PixelSize } from "@shared/types";

const MASK_CACHE_MAGIC = 0x4752564d;
const MASK_CACHE_MAGIC2 = 0x41534b20;
/**
 * Raise this when the layout or the meaning of the bytes changes: `findDefect` then refuses older
 * files, and their masks are computed anew.
 */
const MASK_CACHE_VERSION = 2;
/**
 * Five words of four bytes; the first pixel follows directly.
 */
const MASK_HEADER_BYTES = 20;

export async function writeMaskCache(path: string, { data, width, height }: Raster): Promise<void> {
  // Only one byte for each pixel can be stored. An RGBA raster of 10 x 10 has 400 bytes instead of
  // 100 and is refused before anything is written.
  if (data.length !== width * height) {
    throw new Error(`mask 长度不符（期望 ${width * height} 字节，实际 ${data.length}）`);
  }
  const header = Buffer.alloc(MASK_HEADER_BYTES);
  for (const [index, word] of [
    MASK_CACHE_MAGIC,
    MASK_CACHE_MAGIC2,
    MASK_CACHE_VERSION,
    width,
    height,
  ].entries()) {
    // The words land at bytes 0, 4, 8, 12 and 16, the places from which `findDefect` reads them by
    // the same index.
    header.writeUInt32LE(word, index * 4);
  }
  // The header and the pixels go out as two pieces, which spares joining them in memory first.
  await createFileAtomically(path, (tempPath) => writeFile(tempPath, [header, data]));
  logInfo(
    "MAIN",
    `[removebg] 写 mask 缓存成功 path=${path} size=${width}x${height} maskBytes=${data.length} totalBytes=${MASK_HEADER_BYTES + data.length}`,
  );
}

/** Null unless the file is sound and of a picture of this size. Never fails. */
export async function readMaskCache(
  path: string | undefined,
  { width, height }: PixelSize,
): Promise<Raster | null> {
  // No path means that no cache is wanted, which is not worth a log line.
  if (!path) return null;
  try {
    const file = await readFile(path);
    const defect = findDefect(file, { width, height });
    // This is a view of the file's bytes and not a copy, so writing to the mask would change that
    // buffer too.
    if (!defect) return { data: file.subarray(MASK_HEADER_BYTES), width, height, channels: 1 };
    logInfo("MAIN", `[removebg] readMaskCache 失败：${defect.kind} path=${path} ${defect.detail}`);
  } catch (error) {
    const miss = `[removebg] mask 缓存未命中（首次处理或缓存已清理），将重新计算 path=${path}`;
    const failure = `[removebg] readMaskCache 异常: path=${path} err=${errorMessage(error)}`;
    // A file that is not there is the normal case on a first run, so it gets its own message apart
    // from real read errors.
    logInfo("MAIN", errorCode(error) === "ENOENT" ? miss : failure);
  }
  return null;
}

/**
 * The order of the checks matters: reading a word from a file shorter than the header would throw,
 * and the version and size mean something only once the magic fits.
 */
function findDefect(file: Buffer, { width, height }: PixelSize): { kind: string; detail: string } | null {
  if (file.length < MASK_HEADER_BYTES) {
    return { kind: "头部不足", detail: `fileSize=${file.length} headerNeed=${MASK_HEADER_BYTES}` };
  }
  const word = (index: number) => file.readUInt32LE(index * 4);
  const inHex = (...words: number[]) => words.map((value) => value.toString(16)).join("/");
  const maskBytes = file.length - MASK_HEADER_BYTES;

  if (word(0) !== MASK_CACHE_MAGIC || word(1) !== MASK_CACHE_MAGIC2) {
    const detail = `got=${inHex(word(0), word(1))} expect=${inHex(MASK_CACHE_MAGIC, MASK_CACHE_MAGIC2)}`;
    return { kind: "魔数不匹配", detail };
  }
  if (word(2) !== MASK_CACHE_VERSION) {
    return {
      kind: "版本过期",
      detail: `fileVer=${word(2)} expect=${MASK_CACHE_VERSION}（请重新批量运行任务）`,
    };
  }
  // Comparing the byte count alone would miss a turned picture: 400 x 300 and 300 x 400 both need
  // 120000 bytes.
  if (word(3) !== width || word(4) !== height) {
    return { kind: "尺寸不符", detail: `cached=${word(3)}x${word(4)} expected=${width}x${height}` };
  }
  // Catches a file that was cut short or has extra bytes behind a sound header.
  if (maskBytes !== width * height) {
    return { kind: "raw 长度不符", detail: `rawLen=${maskBytes} expect=${width * height}` };
  }
  return null;
}
