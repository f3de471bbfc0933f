/**
 * The local clock as "YYYY-MM-DD HH:MM:SS". SQLite's own time has the same shape but is UTC, which would
 * show the user an import time that is hours off.
 */
export function localNow(): string {
  const now = new Date();
  const date = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map(twoDigits).join("-");
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join(":");
  return `${date} ${time}`;
}

/** Positive east of UTC; 5.5 for UTC+5:30. */
export function localUtcOffsetHours(): number {
  return -new Date().getTimezoneOffset() / 60 || 0;
}

/** For the names of exports, and unlike the others in UTC: "2026-03-01-08-05-09". */
export function fileTimeStamp(time: Date): string {
  return time.toISOString().slice(0, 19).replace(/[T:]/g, "-");
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
