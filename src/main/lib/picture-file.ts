// Decides what counts as a picture. A name says nothing: an SVG called ".png" can draw its neighbouring
// files or render for ever, and reading a named pipe never ends.

import { constants, type FileHandle, open } from "node:fs/promises";
import { SUPPORTED_FORMATS } from "@shared/constants";
import { AppError } from "@shared/errors";

/** Room for the brands of an AVIF, which need not name its own first. */
const HEAD_BYTES = 64;

/** The first bytes, in hexadecimal, of each of `SUPPORTED_FORMATS`. The first that fits counts. */
const SIGNATURES = {
  /** Shades of grey in 16 bits, with or without alpha. */
  deepGreyPng: /^89504e470d0a1a0a.{32}100[04]/,
  png: /^89504e470d0a1a0a/,
  jpeg: /^ffd8ff/,
  webp: /^52494646.{8}57454250/,
  tiff: /^(49492[ab]00|4d4d002[ab])/,
  avif: /^0000.{4}66747970(.{8})*617669(66|73)/,
};

export type PictureFormat = keyof typeof SIGNATURES;

export function assertPictureBytes(bytes: Uint8Array): PictureFormat {
  const head = Buffer.from(bytes.subarray(0, HEAD_BYTES)).toString("hex");
  const formats = Object.keys(SIGNATURES) as PictureFormat[];
  const format = formats.find((format) => SIGNATURES[format].test(head));
  if (format) return format;
  throw new AppError("E_PARAM", `文件已损坏，或内容不是支持的图片格式（${SUPPORTED_FORMATS.join("、")}）`);
}

/** Looks at the first bytes only: whether the rest decodes is another question. */
export function assertPictureFile(path: string): Promise<PictureFormat> {
  return withRegularFile(path, async (file) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    return assertPictureBytes(buffer.subarray(0, bytesRead));
  });
}

/** `readFile` for a picture from outside. */
export async function readPictureFile(path: string): Promise<Buffer> {
  const bytes = await readRegularFile(path);
  assertPictureBytes(bytes);
  return bytes;
}

/** `readFile` for any other file from outside. */
export function readRegularFile(path: string): Promise<Buffer<ArrayBuffer>> {
  return withRegularFile(path, (file) => file.readFile());
}

async function withRegularFile<T>(path: string, use: (file: FileHandle) => Promise<T>): Promise<T> {
  // Without the flag, opening a pipe waits for its writer. Windows has neither the flag nor such files.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    if (!(await file.stat()).isFile()) throw new AppError("E_FS_BAD_PATH", "不是普通文件，无法读取");
    return await use(file);
  } finally {
    await file.close();
  }
}
