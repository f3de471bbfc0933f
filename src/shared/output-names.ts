// The names of output files, which a page foretells and the main process gives out.

import { sanitizeFilename } from "./filename";
import type { ConvertExportParams, ConvertSession } from "./types";

/**
 * An output's name without its extension. "{name}" stands for the input's name, "{n}" for its position from
 * "001", and each key of `fields`, such as "{scale}", for its value.
 */
export function outputStem(
  template: string,
  input: { filename: string; index: number },
  fields: Record<string, string | number> = {},
): string {
  const n = String(input.index + 1).padStart(3, "0");
  let stem = template;
  for (const [key, value] of Object.entries({ name: withoutExtension(input.filename), ...fields, n })) {
    // Given as a text, a "$&" or "$$" in a file name would be read as a pattern.
    stem = stem.replaceAll(`{${key}}`, () => String(value));
  }
  return sanitizeFilename(stem);
}

export function boardOutputStem(
  { filenameTemplate = "" }: Pick<ConvertExportParams, "filenameTemplate">,
  { storeName = "", categoryName = "" }: Pick<ConvertSession, "storeName" | "categoryName">,
  board: { filename: string; index: number },
): string {
  // An emptied field would call every design "file".
  const template = filenameTemplate.trim() ? filenameTemplate : "{name}";
  return outputStem(template, board, { store: storeName, category: categoryName });
}

export function withoutExtension(filename: string): string {
  return filename.replace(/\.[^.]+$/, "");
}
