const DATABASE_TIME = /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}:\d{2}$/;

/**
 * Turns an ISO time, or one that the database stamped in UTC (every `createdAt`, as of change logs and
 * placements), into local "YYYY-MM-DD HH:MM:SS". Not for `importedAt`, which is local already. What is no time
 * is returned as it is.
 */
export function utcToLocalTime(utc: string): string {
  const time = new Date(DATABASE_TIME.test(utc) ? `${utc.replace(" ", "T")}Z` : utc);
  return Number.isNaN(time.getTime()) ? utc : dateAndTime(time);
}

/** Local "YYYY-MM-DD HH:MM:SS". */
function dateAndTime(time: Date): string {
  return `${time.getFullYear()}-${twoDigits(time.getMonth() + 1)}-${twoDigits(time.getDate())} ${timeOfDay(time)}`;
}

/** Local "HH:MM:SS". */
export function timeOfDay(time: Date): string {
  return [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(":");
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
