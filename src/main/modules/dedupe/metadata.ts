import { stat } from "node:fs/promises";
import { sharp } from "@main/lib/sharp";
import { fileNameOf } from "@shared/filename";

export interface FileMeta {
  path: string;
  filename: string;
  /** As the header states them, before any orientation tag is applied. All three are 0 when unknown. */
  width: number;
  height: number;
  fileSize: number;
}

export async function getImageMetadata(path: string): Promise<FileMeta> {
  const [{ width = 0, height = 0 }, { size }] = await Promise.all([sharp(path).metadata(), stat(path)]);
  // Split on both separators: the export joins this name to its folder.
  return { path, filename: fileNameOf(path), width, height, fileSize: size };
}
