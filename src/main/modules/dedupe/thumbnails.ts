import { thumbnailService } from "@main/services/thumbnail";
import { AppError } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";

/** Several reviewers may ask at once, each for designs that take a hundred megabytes to decode. */
const aFewAtATime = limitConcurrency(4);

/** Data URIs by path. A file that is missing or cannot be decoded is left out. */
export async function renderThumbBatch(paths: readonly string[]): Promise<Record<string, string>> {
  const thumbs: Record<string, string> = {};
  for (const path of paths) {
    const webp = await aFewAtATime(() => thumbnailService.render(path)).catch(() => null);
    if (webp) thumbs[path] = `data:image/webp;base64,${webp.toString("base64")}`;
  }
  return thumbs;
}

export async function renderThumb(path: string): Promise<string> {
  const [thumb] = Object.values(await renderThumbBatch([path]));
  if (!thumb) throw new AppError("E_FS_NOT_FOUND", "文件不存在");
  return thumb;
}
