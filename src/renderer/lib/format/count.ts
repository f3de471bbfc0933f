const SEPARATED = new Intl.NumberFormat("en-US");

/** "100,000". For whatever grows with the library. */
export function formatCount(count: number): string {
  return SEPARATED.format(count);
}
