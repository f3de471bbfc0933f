// Brings one encoded image under a size in bytes. Nothing here reads or writes a file.

import { withDensityOf } from "@main/lib/density";
import { FULL_COLOUR, openOwnPicture } from "@main/lib/raster";
import { throwIfCancelled } from "@main/services/task";
import { inMiB } from "@shared/bytes";
import type { AppErrorCode } from "@shared/errors";

export interface CompressResult {
  buf: Buffer;
  originalBytes: number;
  /** False when the input was small enough: `buf` is then the input itself, in its own format. */
  compressed: boolean;
}

export class CompressUnachievableError extends Error {
  override readonly name = "CompressUnachievableError";
  readonly code: AppErrorCode = "E_COMPRESS_UNACHIEVABLE";

  constructor(
    message: string,
    /** The smallest encoding that was reached. */
    readonly smallest: Buffer,
  ) {
    super(message);
  }
}

const JPG_QUALITY_STOPS = [90, 85, 75, 65, 55, 50];
const PNG_QUALITY_STOPS = [90, 70, 50, 40];
/** No picture is scaled to a long edge of fewer pixels; from there on only the quality drops. */
const MIN_EDGE = 1200;

/**
 * An upright JPEG on white, of lower quality and then smaller with every step until it fits. A print file
 * keeps its size in pixels, and only its quality drops.
 */
export async function compressToJpgThreshold(
  input: Buffer,
  thresholdBytes: number,
  isCancelled?: () => boolean,
  { keepsSize = false } = {},
): Promise<CompressResult> {
  const originalBytes = input.length;
  if (originalBytes <= thresholdBytes) return { buf: input, originalBytes, compressed: false };

  const { width, height } = await openOwnPicture(input).metadata();
  const fullEdge = Math.max(width, height);
  if (!fullEdge) throw new Error("无法读取图片尺寸");

  let edge = fullEdge;
  let smallest = input;
  for (const [step, quality] of JPG_QUALITY_STOPS.entries()) {
    throwIfCancelled(isCancelled);
    const buf = await withDensityOf(input, await encodeJpg(input, quality, edge < fullEdge ? edge : null));
    if (buf.length <= thresholdBytes) return { buf, originalBytes, compressed: true };
    smallest = smallerOf(smallest, buf);
    const factor = step === 0 ? estimatedShrink(buf.length, thresholdBytes) : 0.85;
    if (edge > MIN_EDGE && !keepsSize) edge = Math.max(MIN_EDGE, Math.floor(edge * factor));
  }
  throw new CompressUnachievableError(
    `无法在不明显损失质量的前提下压到 ${inMiB(thresholdBytes)}M 以内（原 ${inMiB(originalBytes)}M，建议提高阈值）`,
    smallest,
  );
}

/** An upright palette PNG that keeps its transparency and its size in pixels. */
export async function compressPngBestEffort(
  input: Buffer,
  thresholdBytes: number,
  isCancelled?: () => boolean,
): Promise<CompressResult> {
  const originalBytes = input.length;
  if (originalBytes <= thresholdBytes) return { buf: input, originalBytes, compressed: false };

  let smallest = input;
  for (const quality of PNG_QUALITY_STOPS) {
    throwIfCancelled(isCancelled);
    const palette = openOwnPicture(input).autoOrient().png({ palette: true, quality, compressionLevel: 9 });
    const buf = await withDensityOf(input, await palette.toBuffer());
    if (buf.length <= thresholdBytes) return { buf, originalBytes, compressed: true };
    smallest = smallerOf(smallest, buf);
  }
  throw new CompressUnachievableError(
    `PNG 无法压到 ${inMiB(thresholdBytes)}M 以内（原 ${inMiB(originalBytes)}M，建议改用 JPG 格式或提高阈值）`,
    smallest,
  );
}

function smallerOf(one: Buffer, other: Buffer): Buffer {
  return other.length < one.length ? other : one;
}

function encodeJpg(input: Buffer, quality: number, edgePx: number | null): Promise<Buffer> {
  const picture = openOwnPicture(input).autoOrient();
  if (edgePx) picture.resize(edgePx, edgePx, { fit: "inside", withoutEnlargement: true });
  return picture
    .flatten({ background: "#ffffff" })
    .jpeg({ quality, mozjpeg: true, ...FULL_COLOUR })
    .toBuffer();
}

/** The bytes grow with the area, so one measurement tells roughly which edge will fit. */
function estimatedShrink(measuredBytes: number, thresholdBytes: number): number {
  return Math.min(0.9, Math.max(0.3, 0.9 * Math.sqrt(thresholdBytes / measuredBytes)));
}
