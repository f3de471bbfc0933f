/** The time and six random digits, both in base 36. */
export function uniqueName(): string {
  return `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
}

/** For sessions and boards alike. */
export function genId(): string {
  return `bi-${uniqueName()}`;
}
