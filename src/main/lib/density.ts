// The dots per inch that a file declares, from which print software takes its physical size. libvips cannot
// be left with them: it reads 72 from a file that declares none, writes 25.4 into a PNG made of raw pixels,
// and nothing into a JPEG.

import { crc32 } from "node:zlib";
import { readPictureFile } from "./picture-file";
import { openOwnPicture } from "./raster";

const CM_PER_INCH = 2.54;
const INCHES_PER_METRE = 100 / CM_PER_INCH;
/** The most that a JPEG can declare. */
const MAX_DPI = 0xffff;

const PNG_SIGNATURE_BYTES = 8;
/** The signature and the IHDR chunk, which must stay first. */
const PNG_HEAD_BYTES = 33;
/** A chunk's length, type and checksum. */
const PNG_FRAME_BYTES = 12;
const PHYS_BYTES = PNG_FRAME_BYTES + 9;

const EXIF_X_RESOLUTION = 282;
const EXIF_RESOLUTION_UNIT = 296;

/** A PNG or JPEG fresh from the encoder, declaring the density of its source, or none where that has none. */
export async function withDensityOf(source: string | Buffer, encoded: Buffer): Promise<Buffer> {
  const dpi = await declaredDpi(typeof source === "string" ? await readPictureFile(source) : source);
  return isPng(encoded) ? declareInPng(encoded, dpi) : declareInJpeg(encoded, dpi);
}

/** One figure serves both directions: every tool takes pixels to be square. */
async function declaredDpi(picture: Buffer): Promise<number | undefined> {
  const { exif, density, resolutionUnit } = await openOwnPicture(picture).metadata();
  // libvips names a unit only where the file does, but takes no figure from the EXIF of a WebP or an AVIF.
  const figures = [dpiOfPng(picture), exif && dpiOfExif(exif), resolutionUnit && density];
  return figures.find((dpi) => dpi !== undefined && dpi >= 1 && dpi <= MAX_DPI);
}

function dpiOfPng(picture: Buffer): number | undefined {
  const chunk = isPng(picture) ? findPhys(picture) : undefined;
  // Without a unit, the chunk tells only the shape of a pixel.
  const isPerMetre = chunk !== undefined && picture[chunk + 16] === 1;
  return isPerMetre ? picture.readUInt32BE(chunk + 8) / INCHES_PER_METRE : undefined;
}

function dpiOfExif(exif: Buffer): number | undefined {
  const tiff = exif.subarray(exif.toString("latin1", 0, 4) === "Exif" ? 6 : 0);
  const view = new DataView(tiff.buffer, tiff.byteOffset, tiff.length);
  const isLittleEndian = tiff.toString("latin1", 0, 2) === "II";
  const short = (at: number) => view.getUint16(at, isLittleEndian);
  const long = (at: number) => view.getUint32(at, isLittleEndian);

  try {
    const directory = long(4);
    const entries = Array.from({ length: short(directory) }, (_, index) => directory + 2 + 12 * index);
    const [resolution, unit] = [EXIF_X_RESOLUTION, EXIF_RESOLUTION_UNIT].map((tag) =>
      entries.find((entry) => short(entry) === tag),
    );
    if (!resolution) return undefined;
    const fraction = long(resolution + 8);
    const perUnit = long(fraction) / long(fraction + 4);
    // 1 is no unit, 2 the inch and the default, 3 the centimetre.
    return { 2: perUnit, 3: perUnit * CM_PER_INCH }[unit ? short(unit + 8) : 2];
  } catch {
    // A broken EXIF block does not spoil the picture.
    return undefined;
  }
}

function declareInPng(png: Buffer, dpi: number | undefined): Buffer {
  const old = findPhys(png);
  const [before, after] = old ? [old, old + PHYS_BYTES] : [PNG_HEAD_BYTES, PNG_HEAD_BYTES];
  return Buffer.concat([png.subarray(0, before), ...(dpi ? [physChunk(dpi)] : []), png.subarray(after)]);
}

function physChunk(dpi: number): Buffer {
  const chunk = Buffer.alloc(PHYS_BYTES);
  chunk.writeUInt32BE(PHYS_BYTES - PNG_FRAME_BYTES);
  chunk.write("pHYs", 4);
  for (const at of [8, 12]) chunk.writeUInt32BE(Math.round(dpi * INCHES_PER_METRE), at);
  chunk[16] = 1;
  chunk.writeUInt32BE(crc32(chunk.subarray(4, 17)), 17);
  return chunk;
}

/** The encoder writes neither EXIF nor a JFIF segment; the latter belongs right after the start marker. */
function declareInJpeg(jpeg: Buffer, dpi: number | undefined): Buffer {
  if (!dpi) return jpeg;
  const jfif = Buffer.from("\xff\xe0\0\x10JFIF\0\x01\x01\x01\0\0\0\0\0\0", "latin1");
  for (const at of [12, 14]) jfif.writeUInt16BE(Math.round(dpi), at);
  return Buffer.concat([jpeg.subarray(0, 2), jfif, jpeg.subarray(2)]);
}

/** Where the pHYs chunk begins. It comes before the pixels or not at all. */
function findPhys(png: Buffer): number | undefined {
  for (let at = PNG_SIGNATURE_BYTES; at + PHYS_BYTES <= png.length; ) {
    const type = png.toString("latin1", at + 4, at + 8);
    if (type === "pHYs") return at;
    if (type === "IDAT") break;
    at += PNG_FRAME_BYTES + png.readUInt32BE(at);
  }
  return undefined;
}

function isPng(picture: Buffer): boolean {
  return picture.toString("latin1", 1, 4) === "PNG";
}
