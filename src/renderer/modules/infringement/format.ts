import { dateAndTime, utcToLocalTime } from "@renderer/lib/format/local-time";

/** For the database's UTC stamps and ISO times alike. What is no time is shown as it is. */
export function fmtTime(text: string): string {
  const time = new Date(utcToLocalTime(text));
  return Number.isNaN(time.getTime()) ? text : dateAndTime(time);
}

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
