import { join } from "node:path";

/** What the program itself keeps in a library. The dot hides it from every scan. */
export const OWN_FOLDER = ".gravomi-library";

export function ownLibraryFile(root: string, filename: string): string {
  return join(root, OWN_FOLDER, filename);
}
