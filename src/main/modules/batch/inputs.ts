import { stat } from "node:fs/promises";
import { readPictureFile } from "@main/lib/picture-file";
import { sharp } from "@main/lib/sharp";
import { errorMessage } from "@shared/errors";
import type { ImageCheck } from "@shared/ipc";

/** The services also take our own pictures, of any size, so the decoder's pixel limit is applied here. */
export async function readInput(path: string): Promise<Buffer> {
  const bytes = await readPictureFile(path);
  await sharp(bytes).metadata();
  return bytes;
}

/** For a file that is taken as it is. Its header would say nothing of one that is cut short. */
export async function assertDecodes(path: string): Promise<void> {
  await sharp(path).resize(1, 1).toBuffer();
}

export async function checkImage(path: string): Promise<ImageCheck> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile()) return { ok: false, error: stats ? "不是文件" : "文件不存在" };
  try {
    const { width, height } = await sharp(path).metadata();
    return { ok: true, width, height };
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
}
