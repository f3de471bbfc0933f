import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join, posix } from "node:path";

/** The text of each file, by its path below a folder with "/" between the levels. */
export type Tree = Record<string, string>;

/** Writes the files with their folders and returns `root`. */
export function writeTree(root: string, files: Tree): string {
  for (const [relPath, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, relPath)), { recursive: true });
    writeFileSync(join(root, relPath), content);
  }
  return root;
}

/** Every regular file below `root`, so that one assertion shows what was lost, changed or left behind. */
export function readTree(root: string): Tree {
  return Object.fromEntries(listFiles(root).map((file) => [file, readFileSync(join(root, file), "utf8")]));
}

/** With it a running application says that it has the library open. */
const OPEN_MARK = /^open-[0-9a-f]{12}\.json$/;

/** The paths of `readTree` alone, sorted. */
export function listFiles(root: string, below = ""): string[] {
  return readdirSync(join(root, below), { withFileTypes: true })
    .flatMap((entry) => {
      const relPath = posix.join(below, entry.name);
      if (entry.isDirectory()) return listFiles(root, relPath);
      return entry.isFile() && !OPEN_MARK.test(entry.name) ? [relPath] : [];
    })
    .sort();
}

/** For a spy to throw: the tests run as root, whom no permission stops. */
export function systemError(code: string): Error {
  return Object.assign(new Error(`${code}: injected`), { code });
}
