import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { PixelSize } from "@shared/types";
import sharp, { type Region, type Sharp } from "sharp";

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

/** The same design at another size, and otherwise untouched. */
export async function makeResizedCopy(source: string, target: string, scale = 0.75): Promise<string> {
  const { width } = await sharp(source).metadata();
  await sharp(source)
    .resize(Math.round(width * scale))
    .toFile(target);
  return target;
}

/** Every pixel another colour: it compresses badly, and shows a pixel that is out of place. */
export function noisePicture(width: number, height: number): Sharp {
  const random = seededRandom(1);
  const pixels = new Uint8Array(width * height * 3).map(() => random() * 256);
  return sharp(pixels, { raw: { width, height, channels: 3 } });
}

/** Its header says 20,000 × 20,000 pixels, which is above the decoder's limit. */
export async function makeOversizedJpeg(path: string): Promise<string> {
  const jpeg = await noisePicture(128, 128).jpeg({ quality: 100 }).toBuffer();
  jpeg.writeUInt32BE(20_000 * 0x10001, jpeg.indexOf("ffc0", 0, "hex") + 5);
  await writeFile(path, jpeg);
  return path;
}

/** A red print on white, for the stand-ins of the models that cut out and pick. It fills the middle by default. */
export async function makePrint(path: string, size: PixelSize, print?: Region): Promise<string> {
  const { width, height } = size;
  const quarter = (side: number) => Math.round(side / 4);
  const box = print ?? {
    left: quarter(width),
    top: quarter(height),
    width: 2 * quarter(width),
    height: 2 * quarter(height),
  };
  const ink = {
    create: { width: box.width, height: box.height, channels: 3, background: "#c80000" },
  } as const;
  await mkdir(dirname(path), { recursive: true });
  await sharp({ create: { width, height, channels: 3, background: "#ffffff" } })
    .composite([{ input: ink, left: box.left, top: box.top }])
    .toFile(path);
  return path;
}

/** The channels of one pixel of an encoded picture. */
export async function pixelAt(picture: string | Buffer, left: number, top: number): Promise<number[]> {
  return [...(await sharp(picture).extract({ left, top, width: 1, height: 1 }).raw().toBuffer())];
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

/** The dots per inch in a PNG's pHYs chunks or a JPEG's JFIF segments, found without libvips. */
export function densitiesIn(picture: Buffer): number[] {
  const found = [...picture.toString("latin1").matchAll(/pHYs|JFIF\0/g)];
  return found.map(({ 0: name, index }) =>
    name === "pHYs" ? Math.round(picture.readUInt32BE(index + 4) * 0.0254) : picture.readUInt16BE(index + 8),
  );
}
