import { errorCode } from "./errors";

/**
 * The log notice for a missing file, once per folder: when a whole folder is moved, every preview of
 * its files fails for that one cause. Adds the folder to `seen`.
 */
export function takeMissingSourceNotice(seen: Set<string>, filePath: string): string | null {
  const separator = Math.max(filePath.lastIndexOf("/"), filePath.lastIndexOf("\\"));
  const folder = separator < 0 ? "." : filePath.slice(0, separator);
  if (seen.has(folder)) return null;

  seen.add(folder);
  const name = filePath.slice(separator + 1);
  return `源图片文件已丢失或已被移动：${name}（目录 ${folder}；同目录后续缺失不再逐条记录）`;
}

export function isMissingSourceError(error: unknown): boolean {
  return errorCode(error) === "E_FS_NOT_FOUND";
}
