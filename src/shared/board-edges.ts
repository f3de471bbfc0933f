import { PROXY } from "@shared/constants";
import type { PixelSize } from "@shared/types";

/**
 * The widest gap between image and canvas edge that counts as none: about one pixel of a proxy. No board can
 * show it, but a stretched bleed would repeat the empty row and come out blank.
 */
export function hairlinePx({ width, height }: PixelSize): number {
  return Math.ceil(Math.max(width, height) / PROXY.maxEdge);
}
