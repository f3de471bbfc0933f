import { join } from "node:path";
import { THUMBNAILS_FOLDER } from "./file-kinds";

/** What the program itself keeps in a library. No scan, inventory or export looks beside the thumbnails. */
export function ownLibraryFile(root: string, filename: string): string {
  return join(root, THUMBNAILS_FOLDER, filename);
}
