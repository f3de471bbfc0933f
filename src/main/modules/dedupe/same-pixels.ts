// Whether two files hold one design. Hashes and models see a picture as a whole, and so take the designs of a
// series for copies; here no single spot may differ by more than resizing and compression explain.
import { limitConcurrency } from "@main/lib/limit-concurrency";
import { type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { yieldToEventLoop } from "@main/lib/time-slice";
import type { PixelSize } from "@shared/types";
import { BLOCK_EDGE_PX, differOnlyByNoise } from "./block-difference";
import { LruMap } from "./lru-map";
import { agreeInSmallPrint } from "./small-print";

const MAX_EDGE_PX = 1024;
const MAX_CLOSE_UP_EDGE_PX = 2048;
/** Shrunk to under this share and under this size, a picture has lost the small print that tells a series apart. */
const PREVIEW = { share: 1 / 4, edgePx: 1000 };
/** They store hue at half the resolution, which blurs the edge between two strong colours. */
const COARSE_HUE_FORMATS = new Set(["jpeg", "webp"]);
/** Of up to 4 MB each. */
const REMEMBERED_ORIGINALS = 16;

/** Decodes an original once for all the files that are compared with it in a row. */
export class PixelComparer {
  private readonly originals = new LruMap<Promise<Raster>>(REMEMBERED_ORIGINALS);
  /** Side by side, the time slices of the comparisons would add up and hold the main thread. */
  private readonly oneAtATime = limitConcurrency(1);

  /** By their paths. A file that cannot be decoded is the same as no other. */
  async areSame(original: string, copy: string): Promise<boolean> {
    try {
      const headers = await Promise.all([sharp(original).metadata(), sharp(copy).metadata()]);
      const smaller = smallerIfComparable(headers[0].autoOrient, headers[1].autoOrient);
      if (!smaller) return false;
      const size = halfSize(smaller);
      const rasters = await Promise.all([this.recall(original, size), decode(copy, size)]);
      const hasCoarseHue = headers.some(({ format }) => COARSE_HUE_FORMATS.has(format));
      if (!(await this.inTurn(() => differOnlyByNoise(...rasters, hasCoarseHue)))) return false;

      const closeUp = closeUpSize(smaller);
      const closeUps = await Promise.all([decode(original, closeUp), decode(copy, closeUp)]);
      const isTransparent = headers.some(({ hasAlpha }) => hasAlpha);
      return await this.inTurn(() =>
        agreeInSmallPrint(...closeUps, { isLossy: hasCoarseHue, isTransparent }),
      );
    } catch {
      return false;
    }
  }

  /** Its first time slice must not follow on the last one of the comparison before. */
  private inTurn(compare: () => Promise<boolean>): Promise<boolean> {
    return this.oneAtATime(() => yieldToEventLoop().then(compare));
  }

  private recall(original: string, size: PixelSize): Promise<Raster> {
    const key = `${size.width}x${size.height} ${original}`;
    const raster = this.originals.get(key) ?? decode(original, size);
    this.originals.set(key, raster);
    return raster;
  }
}

/** None for a mere preview, or for other proportions than the rounding of its sides explains. */
function smallerIfComparable(a: PixelSize, b: PixelSize): PixelSize | null {
  const [small, large] = a.width * a.height <= b.width * b.height ? [a, b] : [b, a];
  const skew = Math.abs(small.width * large.height - small.height * large.width);
  if (skew > large.width + large.height) return null;
  const edgePx = Math.max(small.width, small.height);
  return edgePx < PREVIEW.edgePx && small.width < PREVIEW.share * large.width ? null : small;
}

/** At half its size a picture no longer shows how it was resized. */
function halfSize({ width, height }: PixelSize): PixelSize {
  const scale = Math.min(0.5, MAX_EDGE_PX / Math.max(width, height));
  const inWholeBlocks = (side: number) => BLOCK_EDGE_PX * Math.ceil((side * scale) / BLOCK_EDGE_PX);
  return { width: inWholeBlocks(width), height: inWholeBlocks(height) };
}

function closeUpSize({ width, height }: PixelSize): PixelSize {
  const scale = Math.min(1, MAX_CLOSE_UP_EDGE_PX / Math.max(width, height));
  return { width: Math.ceil(width * scale), height: Math.ceil(height * scale) };
}

function decode(path: string, { width, height }: PixelSize): Promise<Raster> {
  // The decoders' own shrinking differs from format to format.
  const resized = sharp(path).autoOrient().resize(width, height, { fit: "fill", fastShrinkOnLoad: false });
  return toRaster(resized.toColourspace("srgb").ensureAlpha());
}
