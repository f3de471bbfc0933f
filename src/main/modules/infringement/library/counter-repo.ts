// How entries and cloud labels have fared. Counts change no comparison, so they leave the revision alone.

import { dbService } from "@main/services/db";

/**
 * Pass each id once to count one hit; [5, 5] adds two hits to entry 5.
 */
export function incrementHits(ids: readonly number[]): void {
  addToCounter(ids, "hit_count", 1);
}

export function markConfirmedRisk(ids: readonly number[]): void {
  addToCounter(ids, "confirmed_risk", 1);
}

export function markFalsePositive(ids: readonly number[]): void {
  addToCounter(ids, "false_positive", 1);
}

/**
 * Adds `delta` to the stored count instead of replacing it. A negative delta takes counts back but
 * stops at zero: 1 with -3 becomes 0.
 */
export function setCounters(
  ids: readonly number[],
  counter: "confirmed_risk" | "false_positive",
  delta: number,
): void {
  addToCounter(ids, counter, delta);
}

/**
 * The first report of a pair creates its row. A delta of -1 for a pair without a row stores 0, not
 * -1.
 */
export function incCloudFalsePositive(service: string, label: string, delta: number): void {
  dbService.connection
    .prepare(`
      INSERT INTO cloud_false_positive_stats (service, label, count) VALUES (@service, @label, max(0, @delta))
      ON CONFLICT DO UPDATE SET count = max(0, count + @delta)`)
    .run({ service, label, delta });
}

/** An id that is listed twice counts twice. */
function addToCounter(
  ids: readonly number[],
  column: "hit_count" | "confirmed_risk" | "false_positive",
  delta: number,
): void {
  // Ids are grouped first because UPDATE FROM changes a row once, however many joined rows match
  // it. With [5, 5, 9] and delta 1, entry 5 gains 2 and entry 9 gains 1.
  dbService.connection
    .prepare(`
      UPDATE risk_entries SET ${column} = max(0, ${column} + ? * listed.times)
      FROM (SELECT value AS entry_id, count(*) AS times FROM json_each(?) GROUP BY value) AS listed
      WHERE id = listed.entry_id`)
    .run(delta, JSON.stringify(ids));
}
