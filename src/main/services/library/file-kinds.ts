import { isSystemFolderName } from "@main/lib/folder";
import { COVERS_DIR_NAME, SUPPORTED_FORMATS } from "@shared/constants";
import { TRASH_ROOT } from "./trash/buckets";

export const THUMBNAILS_FOLDER = "_thumbnails";
export const RESERVED_FOLDERS: readonly string[] = [THUMBNAILS_FOLDER, "_proxy", COVERS_DIR_NAME, TRASH_ROOT];

/** Such a file or folder is no part of the archive, at any depth. */
export function isSkippedName(name: string): boolean {
  return name.startsWith(".") || RESERVED_FOLDERS.includes(name) || isSystemFolderName(name);
}

export function isSupportedImageName(filename: string): boolean {
  return SUPPORTED_FORMATS.includes(extensionOf(filename));
}

export function isCsvName(filename: string): boolean {
  return extensionOf(filename) === "csv";
}

/** Unlike `path.extname`, this takes ".png" for a PNG. */
function extensionOf(filename: string): string {
  const dot = filename.lastIndexOf(".");
  return dot < 0 ? "" : filename.slice(dot + 1).toLowerCase();
}
