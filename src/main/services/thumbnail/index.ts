import { rm } from "node:fs/promises";
import { join } from "node:path";
import { pathExists, writeFileAtomically } from "@main/lib/files";
import { openRaster } from "@main/lib/raster";
import { uprightWithin } from "@main/lib/sharp";
import type { WorkingCopy } from "@main/lib/working-copy";
import { THUMBNAIL } from "@shared/constants";
import type { Sharp } from "sharp";

class ThumbnailService {
  thumbPath(root: string, storeCode: string, categoryCode: string, itemCode: string): string {
    return join(root, "_thumbnails", storeCode, categoryCode, `${itemCode}.webp`);
  }

  /** Where libraries of earlier versions keep the same thumbnail as a JPEG; null for any other path. */
  legacyThumbPath(thumbPath: string): string | null {
    const isThumbnail = thumbPath.endsWith(".webp") && /[\\/]_thumbnails[\\/]/.test(thumbPath);
    return isThumbnail ? thumbPath.replace(/\.webp$/, ".jpg") : null;
  }

  /** Replaces whatever lies at the destination. */
  async generate(source: string, destination: string): Promise<void> {
    await this.write(await this.render(source), destination);
  }

  /**
   * For an item code that may have stood for another picture. The old thumbnails go first: the inventory
   * repairs a missing one, but never one of the wrong picture.
   */
  async renew(source: string, destination: string): Promise<void> {
    const legacyPath = this.legacyThumbPath(destination);
    if (legacyPath) await rm(legacyPath, { force: true });
    await rm(destination, { force: true });
    await this.generate(source, destination);
  }

  async ensure(source: string, destination: string): Promise<void> {
    if (!(await pathExists(destination))) await this.generate(source, destination);
  }

  /** The costly half of `generate`: an import runs it ahead, before the picture has its item code. */
  async render(source: string): Promise<Buffer> {
    return encode(uprightWithin(source, THUMBNAIL.maxEdge));
  }

  /** `render` for a picture that has been decoded already. */
  async renderWorkingCopy(picture: WorkingCopy): Promise<Buffer> {
    const { maxEdge } = THUMBNAIL;
    // The copy is not turned, and the few photographs that ask for it are not worth a second way to turn.
    if ((picture.header.orientation ?? 1) > 1) return encode(uprightWithin(picture.source, maxEdge));
    return encode(openRaster(picture).resize(maxEdge, maxEdge, { fit: "inside" }));
  }

  /** Stores what `render` made. No scan looks into a thumbnail, so it must be whole or absent. */
  write(thumbnail: Buffer, destination: string): Promise<void> {
    return writeFileAtomically(destination, thumbnail);
  }
}

export const thumbnailService = new ThumbnailService();

/** WebP keeps transparency; as a JPEG, a transparent design would be black on the dark interface. */
function encode(thumbnail: Sharp): Promise<Buffer> {
  return thumbnail.webp({ quality: THUMBNAIL.quality }).toBuffer();
}
