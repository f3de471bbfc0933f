import { statSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

export const DIST = fileURLToPath(new URL("../.vitepress/dist", import.meta.url));

/** The built file that the host serves for a path, with or without ".html". */
export function fileFor(pathname: string): string | undefined {
  const path = join(DIST, decodeURIComponent(pathname));
  return [path, `${path}.html`, join(path, "index.html")].find((file) =>
    statSync(file, { throwIfNoEntry: false })?.isFile(),
  );
}
