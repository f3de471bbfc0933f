// Whether two files hold one design. Hashes and models see a picture as a whole, and so take the designs of a
// series for copies; here no single spot may differ by more than resizing and compression explain.
import { availableParallelism } from "node:os";
import type { Raster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { ThreadPool } from "@main/lib/thread-pool";
import type { PixelSize } from "@shared/types";
import blockDifferenceSource from "./block-difference.cjs?raw";
import { LruMap } from "./lru-map";
import smallPrintSource from "./small-print.cjs?raw";

export interface BlockRequest {
  first: Raster;
  second: Raster;
  hasCoarseHue: boolean;
}

export interface SmallPrintRequest {
  first: Raster;
  second: Raster;
  isLossy: boolean;
  isTransparent: boolean;
}

type TransferableRaster = Raster & { data: Uint8Array<ArrayBuffer> };

/** One core stays with the main thread. */
const SPARE_CORES = Math.max(1, availableParallelism() - 1);
const blockThreads = new ThreadPool<BlockRequest, boolean>(blockDifferenceSource, SPARE_CORES);
const smallPrintThreads = new ThreadPool<SmallPrintRequest, boolean>(smallPrintSource, SPARE_CORES);

/** The comparison takes whole blocks of these. */
const BLOCK_EDGE_PX = 4;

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

  /** By their paths. A file that cannot be decoded is the same as no other. */
  async areSame(original: string, copy: string): Promise<boolean> {
    try {
      const headers = await Promise.all([sharp(original).metadata(), sharp(copy).metadata()]);
      const smaller = smallerIfComparable(headers[0].autoOrient, headers[1].autoOrient);
      if (!smaller) return false;
      const size = halfSize(smaller);
      const hasCoarseHue = headers.some(({ format }) => COARSE_HUE_FORMATS.has(format));
      const [first, second] = await Promise.all([this.recall(original, size), decode(copy, size)]);
      if (!(await blockThreads.ask({ first, second, hasCoarseHue }, [second.data.buffer]))) return false;

      const isTransparent = headers.some(({ hasAlpha }) => hasAlpha);
      return await compareCloseUps(original, copy, closeUpSize(smaller), {
        isLossy: hasCoarseHue,
        isTransparent,
      });
    } catch {
      return false;
    }
  }

  private recall(original: string, size: PixelSize): Promise<Raster> {
    const key = `${size.width}x${size.height} ${original}`;
    const raster = this.originals.get(key) ?? decode(original, size);
    this.originals.set(key, raster);
    return raster;
  }
}

async function compareCloseUps(
  original: string,
  copy: string,
  size: PixelSize,
  traits: Pick<SmallPrintRequest, "isLossy" | "isTransparent">,
): Promise<boolean> {
  const [first, second] = await Promise.all([decode(original, size), decode(copy, size)]);
  return smallPrintThreads.ask({ first, second, ...traits }, [first.data.buffer, second.data.buffer]);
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

/** Into memory that can be handed to a thread, which that of a `Buffer` cannot. */
async function decode(path: string, { width, height }: PixelSize): Promise<TransferableRaster> {
  // The decoders' own shrinking differs from format to format.
  const resized = sharp(path).autoOrient().resize(width, height, { fit: "fill", fastShrinkOnLoad: false });
  const { data } = await resized.toColourspace("srgb").ensureAlpha().raw().toUint8Array();
  return { data: data as Uint8Array<ArrayBuffer>, width, height, channels: 4 };
}
