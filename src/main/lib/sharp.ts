import sharp from "sharp";

// libvips caches operations by file name and keeps those files open. A replaced picture would be
// served from the cache, and Windows refuses to move or delete a file that is still open.
sharp.cache(false);

export { sharp };
