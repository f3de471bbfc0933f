import { extname, parse } from "node:path";
import { MAX_IMAGE_SIZE_BYTES, SUPPORTED_FORMATS } from "@shared/constants";

/** Names as the disks of macOS and Windows compare them: "Cat.png" and "cat.png" are one file there. */
export class FilenameSet {
  private readonly keys: Set<string>;

  constructor(names: readonly string[] = []) {
    this.keys = new Set(names.map(keyOf));
  }

  has(name: string): boolean {
    return this.keys.has(keyOf(name));
  }

  add(name: string): void {
    this.keys.add(keyOf(name));
  }
}

/** Why the file cannot be staged, or null. */
export function validateStageFilename(
  filename: string,
  sizeBytes: number,
  allowedExtensions: readonly string[] = SUPPORTED_FORMATS,
): string | null {
  if (!allowedExtensions.includes(extname(filename).slice(1).toLowerCase())) return "不支持的格式";
  return sizeBytes > MAX_IMAGE_SIZE_BYTES ? "超过 50MB 上限" : null;
}

/** The first of "a.png", "a_1.png", "a_2.png" and so on that is not used. */
export function dedupeFilename(name: string, used: Pick<FilenameSet, "has">): string {
  const { name: stem, ext } = parse(name);
  let candidate = name;
  for (let number = 1; used.has(candidate); number++) candidate = `${stem}_${number}${ext}`;
  return candidate;
}

function keyOf(name: string): string {
  // macOS also takes "é" and "e" with a combining accent for the same letter.
  return name.normalize().toLowerCase();
}
