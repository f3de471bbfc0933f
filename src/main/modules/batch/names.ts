import { AppError } from "@shared/errors";
import { sanitizeFilename } from "@shared/filename";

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

export function withoutExtension(filename: string): string {
  return filename.replace(/\.[^.]+$/, "");
}

/** A page names an output, never a path. A name that the run gave out itself may well hold two dots. */
export function assertOutputName(name: string, givenOut: readonly { outputName: string }[]): void {
  const isGivenOut = givenOut.some(({ outputName }) => outputName === name);
  if (/[/\\]/.test(name) || (name.includes("..") && !isGivenOut)) throw new AppError("E_PARAM", "非法文件名");
}
