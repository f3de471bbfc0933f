import sharp, { type Sharp } from "sharp";

// libvips caches operations by file name and keeps those files open. A replaced picture would be
// served from the cache, and Windows refuses to move or delete a file that is still open.
sharp.cache(false);

export { sharp };

/** The picture turned upright and scaled, up or down, so that its longer edge is `edgePx`. */
export function uprightWithin(path: string, edgePx: number): Sharp {
  return sharp(path).autoOrient().resize(edgePx, edgePx, { fit: "inside" });
}
