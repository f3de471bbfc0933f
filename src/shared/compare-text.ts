/** The one form of a text that a Mac may have written with "é" and "ポ" as two characters each. */
export function composed(text: string): string {
  return text.normalize("NFC");
}

/** For comparing what people write: neither composition nor case tells two texts apart. */
export function comparable(text: string): string {
  return composed(text).toLowerCase();
}

/** Whether a search for `typed` finds the text. */
export function containsText(text: string | null | undefined, typed: string): boolean {
  return comparable(text ?? "").includes(comparable(typed.trim()));
}
