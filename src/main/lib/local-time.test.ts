/*
 * Fixes the time zone and the clock, then checks the local time and its offset from UTC together.
 */
import { afterEach, expect, it, vi } from "vitest";
import { localNow, localUtcOffsetHours } from "./local-time";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

// 16:00:05 plus 8 hours crosses into the new year, and midnight is written as 00.
it.each([
  ["Asia/Shanghai", "2024-03-07T01:05:03Z", "2024-03-07 09:05:03", 8],
  ["Asia/Shanghai", "2023-12-31T16:00:05Z", "2024-01-01 00:00:05", 8],
  ["America/St_Johns", "2024-01-01T00:00:00Z", "2023-12-31 20:30:00", -3.5],
  ["UTC", "2024-01-01T00:00:00Z", "2024-01-01 00:00:00", 0],
])("in %s, %s is %s", (zone, utc, local, offsetHours) => {
  vi.stubEnv("TZ", zone);
  vi.setSystemTime(utc);

  expect([localNow(), localUtcOffsetHours()]).toEqual([local, offsetHours]);
});
