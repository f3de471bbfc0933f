import { type Raster, stretchRaster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import type { Masked } from "./compose";
import { readMaskCache } from "./mask-cache";

export interface Shrunk extends Masked {
  /** Of the full size, at most 1. */
  scale: number;
}

const KEEP_MS = 2 * 60_000;

/**
 * Shrinks a picture and its cached mask for a preview. Decoding a large design takes many times as long as
 * composing it small, so the last one is kept while the user goes on moving the sliders.
 */
export class PreviewSource {
  private last: { source: Buffer; maskPath: string; maxEdge: number; shrunk: Shrunk } | null = null;
  private expiry?: NodeJS.Timeout;

  async shrink(
    source: Buffer,
    maskPath: string,
    maxEdge: number,
    inferMask: () => Promise<Raster>,
  ): Promise<Shrunk> {
    const { last } = this;
    const isKept = last?.maskPath === maskPath && last.maxEdge === maxEdge && last.source.equals(source);
    const shrunk = isKept ? last.shrunk : await shrinkAnew(source, maskPath, maxEdge, inferMask);

    this.last = { source, maskPath, maxEdge, shrunk };
    clearTimeout(this.expiry);
    this.expiry = setTimeout(() => {
      this.last = null;
    }, KEEP_MS).unref();
    return shrunk;
  }
}

async function shrinkAnew(
  source: Buffer,
  maskPath: string,
  maxEdge: number,
  inferMask: () => Promise<Raster>,
): Promise<Shrunk> {
  const { autoOrient: full } = await sharp(source).metadata();
  const scale = Math.min(1, maxEdge / Math.max(full.width, full.height));
  const width = Math.max(1, Math.round(full.width * scale));
  const height = Math.max(1, Math.round(full.height * scale));
  const [picture, mask] = await Promise.all([
    toRaster(sharp(source).autoOrient().resize(width, height, { fit: "fill" })),
    readMaskCache(maskPath, full).then(async (kept) =>
      stretchRaster(kept ?? (await inferMask()), { width, height }),
    ),
  ]);
  return { picture, mask, scale };
}
