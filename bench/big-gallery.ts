/*
 * Builds a data folder for a big library and returns its path. Records come first, because labels
 * go by image ids and thumbnail files by the paths that the gallery lists. The database is then
 * closed, and the app runs once on the same folder to get onboarding out of the way.
 */
import { linkSync, mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { startApp } from "@kit/app";
import { makeImages } from "@kit/images";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { galleryRepository as gallery } from "@main/modules/gallery";
import { dbService } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { THUMBNAIL } from "@shared/constants";
import { buildBigLibrary } from "./big-library";

/** A data folder, past its first start, with 100,000 labelled images and their thumbnails. */
export async function prepareBigGallery(): Promise<string> {
  const { userDataDir } = installTestShell().info;
  const { imageIds } = buildBigLibrary({ userDataDir });
  settingsService.update({ libraryRoot: tempDir() });
  // An image gets the label of each step that divides its id: 30 gets those of 2, 3 and 5, and 1
  // gets none.
  for (const step of [2, 3, 5, 7, 11, 13, 17, 19]) {
    const labelled = imageIds.filter((id) => id % step === 0);
    gallery.setImagesLabels(labelled, [gallery.createLabel({ name: `每${step}张` }).id]);
  }

  // Links spare the disk; to the browser each is a file of its own.
  const pictures = await makeImages(tempDir(), 50, { format: "webp", width: THUMBNAIL.maxEdge, alpha: true });
  for (const { id, thumbPath } of (await gallery.listImages({ limit: imageIds.length, offset: 0 })).items) {
    mkdirSync(dirname(thumbPath), { recursive: true });
    // `linkSync` throws if the path is taken, so no two images may share a `thumbPath`.
    linkSync(pictures[id % pictures.length]!, thumbPath);
  }
  dbService.close();

  const firstStart = await startApp({ userData: userDataDir });
  await firstStart.request("first-run:complete-onboarding", {});
  await firstStart.stop();
  return userDataDir;
}
