import { mkdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import sharp, { type Sharp } from "sharp";

export interface ImageOptions {
  /** The same seed gives the same picture, at any size; different seeds give clearly different ones. */
  seed?: number;
  width?: number;
  height?: number;
  /** Makes some of the picture's tiles transparent. */
  alpha?: boolean;
}

export interface ImageSetOptions extends ImageOptions {
  format?: "png" | "jpg" | "jpeg" | "webp" | "tiff" | "tif" | "avif";
  prefix?: string;
}

const TILES = 8;

/** Writes a mosaic of coloured tiles in the format that the path's extension names. */
export async function makeImage(path: string, options: ImageOptions = {}): Promise<string> {
  const { seed = 1, width = 96, height = width, alpha = false } = options;
  const channels = alpha ? 4 : 3;
  const random = seededRandom(seed);
  const tiles = Uint8Array.from({ length: TILES * TILES * channels }, (_, index) => {
    const isAlpha = index % channels === 3;
    return isAlpha ? (random() < 0.2 ? 0 : 255) : Math.floor(random() * 256);
  });

  await mkdir(dirname(path), { recursive: true });
  await sharp(tiles, { raw: { width: TILES, height: TILES, channels } })
    .resize(width, height, { fit: "fill", kernel: "nearest" })
    .toFile(path);
  return path;
}

/** Writes "design-0001.png" and so on, with seeds counting up from `seed`. */
export function makeImages(folder: string, count: number, options: ImageSetOptions = {}): Promise<string[]> {
  const { format = "png", prefix = "design", seed: firstSeed = 1 } = options;
  return Promise.all(
    Array.from({ length: count }, (_, index) => {
      const seed = firstSeed + index;
      return makeImage(join(folder, `${prefix}-${String(seed).padStart(4, "0")}.${format}`), {
        ...options,
        seed,
      });
    }),
  );
}

/** One ink on transparency: every pixel is black, and only the alpha channel holds the design. */
export async function makeInkDesign(
  path: string,
  { seed = 1, width = 96 }: ImageOptions = {},
): Promise<string> {
  const random = seededRandom(seed);
  const tiles = Uint8Array.from({ length: TILES * TILES * 4 }, (_, index) =>
    index % 4 === 3 && random() < 0.5 ? 255 : 0,
  );
  await sharp(tiles, { raw: { width: TILES, height: TILES, channels: 4 } })
    .resize(width, width, { kernel: "nearest" })
    .toFile(path);
  return path;
}

/** The same design as a seller might save it again: a little larger and brighter, so other bytes. */
export async function makeNearCopy(source: string, target: string): Promise<string> {
  const { width } = await sharp(source).metadata();
  await mkdir(dirname(target), { recursive: true });
  await sharp(source)
    .resize(Math.round(width * 1.25))
    .modulate({ brightness: 1.03 })
    .toFile(target);
  return target;
}

/** Every pixel another colour: it compresses badly, and shows a pixel that is out of place. */
export function noisePicture(width: number, height: number): Sharp {
  const random = seededRandom(1);
  const pixels = new Uint8Array(width * height * 3).map(() => random() * 256);
  return sharp(pixels, { raw: { width, height, channels: 3 } });
}

/** Numbers from 0 up to 1 that depend on the seed alone (mulberry32). */
export function seededRandom(seed: number): () => number {
  let state = Math.imul(seed, 0x9e3779b1);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
