/**
 * The address under which an image element shows a file of the library. The main process ignores `version`
 * (a prefix of the file's hash): it only makes the window load a replaced image again.
 */
export function toGravomiFileUrl(absPath: string, version?: string): string {
  if (!absPath) return "";
  const path = withSlashes(absPath).replace(/^(?=[a-z]:\/)/i, "/");
  const encodedPath = path.split("/").map(encode).join("/");
  return `${window.gravomiFileBase ?? "gravomi-file://"}${encodedPath}${version ? `?v=${encode(version)}` : ""}`;
}

export function withSlashes(path: string): string {
  return path.replaceAll("\\", "/");
}

/** Windows allows half of a surrogate pair in a file name, and `encodeURIComponent` throws on it. */
function encode(text: string): string {
  return encodeURIComponent(text.replace(/\p{Surrogate}/gu, "\uFFFD"));
}
