import type { BleedSpec } from "@shared/types";

/** Extensions of the images that are accepted. Lower-case a file's extension before looking it up. */
export const SUPPORTED_FORMATS: readonly string[] = ["png", "jpg", "jpeg", "webp", "tiff", "tif", "avif"];

/** The largest accepted image or clip template; a file of exactly this size passes. */
export const MAX_IMAGE_SIZE_BYTES = 50 * 1024 * 1024;

/** WebP thumbnails, and the previews that are rendered on request. */
export const THUMBNAIL = { maxEdge: 320, quality: 80 } as const;

/** Board proxies; the quality is that of the JPEG written for an image without alpha. */
export const PROXY = { maxEdge: 1080, quality: 85 } as const;

/** Stands in wherever no bleed is given, and behaves exactly like none. */
export const ZERO_BLEED: Readonly<BleedSpec> = Object.freeze({
  top: 0,
  right: 0,
  bottom: 0,
  left: 0,
  mode: "mirror",
});

/** The largest side, in pixels, of a delivery size (finished size plus bleed). */
export const BLEED_MAX_OUTPUT_SIDE = 30000;

/** A clip template needs an alpha channel. */
export const CLIP_TEMPLATE_EXTENSIONS: readonly string[] = ["png", "svg"];

/** Opacity of the darkening outside a template's shape in the board's preview. */
export const CLIP_TEMPLATE_DIM_OPACITY = 0.45;
/** A table of 100,000 designs stays below it. A larger one would hold up the program while it is read. */
export const MAX_CSV_SIZE_BYTES = 20 * 1024 * 1024;

/** Of the size to which an image tool or a board export compresses. */
export const MIN_THRESHOLD_MB = 0.1;
