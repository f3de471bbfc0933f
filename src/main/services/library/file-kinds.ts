import { SUPPORTED_FORMATS } from "@shared/constants";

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
