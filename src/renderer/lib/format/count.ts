const SEPARATED = new Intl.NumberFormat("en-US");

/** "100,000". For whatever grows with the library. "…" for a count that is not known yet, and may not be 0. */
export function formatCount(count: number | null): string {
  return count === null ? "…" : SEPARATED.format(count);
}
