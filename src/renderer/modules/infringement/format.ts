/** Of a share from 0 to 1. */
export function percentText(share: number | null, decimals: number): string {
  return share === null ? "—" : `${(share * 100).toFixed(decimals)}%`;
}

/** Joins the parts that apply. */
export function joinPresent(parts: (string | false | null | undefined)[], separator: string): string {
  return parts.filter(Boolean).join(separator);
}

/** In the order in which the table is written. */
export function entriesOf<Key extends string, Value>(table: Record<Key, Value>): [Key, Value][] {
  return Object.entries(table) as [Key, Value][];
}
