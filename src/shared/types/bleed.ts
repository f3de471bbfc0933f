/** "mirror" reflects the image across the cut line, "extend" stretches its outermost pixels outward. */
export type BleedMode = "mirror" | "extend" | "color";

/**
 * The margin outside the cut line, each side in whole pixels. The delivery size is the finished size
 * plus these sides.
 */
export interface BleedSpec {
  top: number;
  right: number;
  bottom: number;
  left: number;
  mode: BleedMode;
}
