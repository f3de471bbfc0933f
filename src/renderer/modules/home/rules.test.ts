/*
 * Checks timeSince close to the limits of its units, and with text that is no time.
 */
import { expect, it } from "vitest";
import { timeSince } from "./rules";

it.each([
  ["2026-03-15 11:59:01", "刚刚"],
  ["2026-03-15 11:00:01", "59 分钟前"],
  ["2026-03-14 12:00:01", "23 小时前"],
  ["2026-02-13 12:00:01", "29 天前"],
  ["2026-02-13 11:00:00", "2026-02-13"],
  ["昨天", ""],
])("tells the time since %s, which is UTC", (utc, text) => {
  // Months count from zero in Date.UTC, so this is noon on 15 March.
  expect(timeSince(utc, Date.UTC(2026, 2, 15, 12))).toBe(text);
});
