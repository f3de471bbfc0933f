// A finished picture's way into its file. Enlarged or compressed, it stays in the format that its name says.

import { withDensityOf } from "@main/lib/density";
import { openOwnPicture } from "@main/lib/raster";
import { compressPngBestEffort, compressToJpgThreshold } from "@main/services/compress";
import { superResService } from "@main/services/superres";
import type { ConvertCompressOptions, ConvertSuperResOptions, OutputFormat } from "@shared/types";
import type { Sharp } from "sharp";

export const WHITE = "#ffffff";

export interface Encoding {
  format: OutputFormat;
  /** 1 to 100. */
  jpgQuality: number;
  /** What a JPEG shows where the picture is transparent; white when absent. */
  background?: string;
}

export async function encodePicture(
  picture: Sharp,
  source: string | Buffer,
  { format, jpgQuality, background = WHITE }: Encoding,
): Promise<Buffer> {
  const quality = Math.min(100, Math.max(1, Math.round(jpgQuality)));
  const encoder =
    format === "png" ? picture.ensureAlpha().png() : picture.flatten({ background }).jpeg({ quality });
  return withDensityOf(source, await encoder.toBuffer());
}

export async function upscalePicture(
  bytes: Buffer,
  { scale, mode }: ConvertSuperResOptions,
  encoding: Encoding,
  isCancelled?: () => boolean,
): Promise<Buffer> {
  // What exceeds the model's limit is shrunk first, and the result takes the place of the print file.
  const { maxInputEdge } = superResService.getCapability();
  const { width, height } = await openOwnPicture(bytes).metadata();
  if (maxInputEdge > 0 && maxInputEdge * scale <= Math.max(width, height))
    throw new Error(`${width}×${height} 超出放大模型的输入上限（长边 ${maxInputEdge}px），结果不会更大`);

  const { buf: png } = await superResService.processBuffer(bytes, scale, mode, undefined, isCancelled);
  return encoding.format === "png" ? png : encodePicture(openOwnPicture(png), png, encoding);
}

/** Gives back the very same bytes when they are within the threshold. */
export async function compressPicture(
  bytes: Buffer,
  { thresholdBytes }: ConvertCompressOptions,
  { format }: Pick<Encoding, "format">,
  isCancelled?: () => boolean,
): Promise<Buffer> {
  const compress = format === "png" ? compressPngBestEffort : compressToJpgThreshold;
  return (await compress(bytes, thresholdBytes, isCancelled)).buf;
}
