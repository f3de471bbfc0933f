/*
 * Checks the conversion in two time zones, across a change of day and year, and that an impossible
 * date or empty text comes back unchanged.
 */
import { afterEach, expect, it, vi } from "vitest";
import { utcToLocalTime } from "./local-time";

afterEach(() => vi.unstubAllEnvs());

it.each([
  ["Asia/Shanghai", "2025-12-31 16:05:09", "2026-01-01 00:05:09"],
  ["America/New_York", "2025-07-01 03:00:00", "2025-06-30 23:00:00"],
  ["Asia/Shanghai", "2025-12-31T16:05:09.123Z", "2026-01-01 00:05:09"],
  ["Asia/Shanghai", "2025-13-45 00:00:00", "2025-13-45 00:00:00"],
  ["Asia/Shanghai", "", ""],
])("in %s shows %j as %j", (zone, utc, local) => {
  // Must come before the conversion, which reads the zone through `Date`.
  vi.stubEnv("TZ", zone);
  expect(utcToLocalTime(utc)).toBe(local);
});
