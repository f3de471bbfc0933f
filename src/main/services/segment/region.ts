import { components, orientedBox, orientRegion } from "@main/lib/oriented-region";
import type { PrintRegion } from "@shared/auto-align";
import type { PixelSize } from "@shared/types";
import type { SamDecodeResult } from "./sam-provider";

export interface SegmentRegionResult {
  /** Null when the print was not recognised. */
  region: PrintRegion | null;
  confidence: number;
  /** For diagnosis only. */
  reasons: ("no-component" | "mask-rescaled" | "oversized")[];
}

/** Of the picture's area. What is larger is the product or its backdrop, not a print on it. */
const MAX_REGION_AREA_RATIO = 0.45;

/** The print that a decoded mask marks, in the pixels of the picture. */
export function findPrint(
  decoded: SamDecodeResult,
  picture: PixelSize,
  target: PixelSize,
): SegmentRegionResult {
  const confidence = decoded.score;
  const inMask = maskToRegion(decoded.mask, decoded.width, decoded.height, target);
  if (!inMask) return { region: null, confidence, reasons: ["no-component"] };

  const [scaleX, scaleY] = [picture.width / decoded.width, picture.height / decoded.height];
  const { cx, cy, w, h, angleDeg } = inMask;
  const region = { cx: cx * scaleX, cy: cy * scaleY, w: w * scaleX, h: h * scaleY, angleDeg };
  const reasons: SegmentRegionResult["reasons"] = scaleX === 1 && scaleY === 1 ? [] : ["mask-rescaled"];

  const isOversized = region.w * region.h > MAX_REGION_AREA_RATIO * picture.width * picture.height;
  return isOversized
    ? { region: null, confidence, reasons: [...reasons, "oversized"] }
    : { region, confidence, reasons };
}

/** The largest connected part of the mask, unless it is a mere speck or a mere line. */
export function maskToRegion(
  mask: Uint8Array,
  width: number,
  height: number,
  target: PixelSize,
): PrintRegion | null {
  if (width <= 0 || height <= 0 || mask.length !== width * height) return null;
  const [largest] = components(mask, width, height, Math.max(16, Math.round(width * height * 0.001)), 1);
  if (!largest) return null;

  const box = orientedBox(largest.members, width);
  // A line one pixel thick measures next to nothing across, and covering the target with it has no end.
  return Math.min(box.w, box.h) < 0.99 ? null : orientRegion(box, target);
}
