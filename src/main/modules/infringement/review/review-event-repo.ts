// Every change of a review with all that it did to the risk library, so that it can be undone exactly.

import { storedList, storedRecord } from "@main/lib/stored-json";
import { dbService } from "@main/services/db";
import type { InfringementReview, InfringementReviewEvent, RiskEntry } from "@shared/types";

export interface CloudFalsePositive {
  service: string;
  label: string;
  delta: number;
}

export interface ReviewEffects {
  /** Entries created. */
  entryIds: number[];
  /** Negative samples created. */
  negativeIds: number[];
  /** Entries whose count of confirmed risks was raised. */
  confirmedIds: number[];
  /** Entries whose count of false positives was raised. */
  falsePositiveIds: number[];
  cloudFp: CloudFalsePositive[] | null;
  /** Entries of the verdict before it that were taken back, whole, for the way back. */
  withdrawn: RiskEntry[];
}

export type ReviewEventWrite = Omit<InfringementReviewEvent, "id" | "createdAt" | "undoneAt"> &
  Partial<ReviewEffects>;

export type ReviewEventDetail = InfringementReviewEvent & ReviewEffects;

type EventRow = Omit<InfringementReviewEvent, "finding"> & { finding: string | null };

const EVENT_COLUMNS = `
  id, sha256, old_review AS oldReview, new_review AS newReview, source, group_key AS groupKey,
  finding_json AS finding, created_at AS createdAt, undone_at AS undoneAt`;

export function writeReviewEvent(event: ReviewEventWrite): number {
  const { lastInsertRowid } = dbService.connection
    .prepare(`
      INSERT INTO risk_review_events (
        sha256, old_review, new_review, source, group_key, finding_json, entry_ids_json, negative_ids_json,
        confirmed_ids_json, false_positive_ids_json, cloud_fp_json, withdrawn_json
      ) VALUES (
        @sha256, @oldReview, @newReview, @source, @groupKey, @finding, @entryIds, @negativeIds,
        @confirmedIds, @falsePositiveIds, @cloudFp, @withdrawn
      )`)
    .run({
      ...event,
      finding: event.finding && JSON.stringify(event.finding),
      entryIds: JSON.stringify(event.entryIds ?? []),
      negativeIds: JSON.stringify(event.negativeIds ?? []),
      confirmedIds: JSON.stringify(event.confirmedIds ?? []),
      falsePositiveIds: JSON.stringify(event.falsePositiveIds ?? []),
      cloudFp: event.cloudFp ? JSON.stringify(event.cloudFp) : null,
      withdrawn: event.withdrawn?.length ? JSON.stringify(event.withdrawn) : null,
    });
  return Number(lastInsertRowid);
}

export function getReviewEvent(id: number): ReviewEventDetail | null {
  const row = dbService.connection
    .prepare<[number], EventRow & Record<keyof ReviewEffects, string | null>>(`
      SELECT ${EVENT_COLUMNS}, entry_ids_json AS entryIds, negative_ids_json AS negativeIds,
        confirmed_ids_json AS confirmedIds, false_positive_ids_json AS falsePositiveIds, cloud_fp_json AS cloudFp,
        withdrawn_json AS withdrawn
      FROM risk_review_events WHERE id = ?`)
    .get(id);
  if (!row) return null;
  return {
    ...toEvent(row),
    entryIds: storedIds(row.entryIds),
    negativeIds: storedIds(row.negativeIds),
    confirmedIds: storedIds(row.confirmedIds),
    falsePositiveIds: storedIds(row.falsePositiveIds),
    cloudFp: row.cloudFp === null ? null : storedList(row.cloudFp),
    withdrawn: storedList(row.withdrawn),
  };
}

/** Newest first, undone ones too. */
export function listReviewEvents(sha256: string, limit = 50): InfringementReviewEvent[] {
  return dbService.connection
    .prepare<[string, number], EventRow>(
      `SELECT ${EVENT_COLUMNS} FROM risk_review_events WHERE sha256 = ? ORDER BY id DESC LIMIT ?`,
    )
    .all(sha256, limit)
    .map(toEvent);
}

export function getLatestEventInForce(sha256: string): ReviewEventDetail | null {
  const id = dbService.connection
    .prepare<[string], number | null>(
      "SELECT max(id) FROM risk_review_events WHERE sha256 = ? AND undone_at IS NULL",
    )
    .pluck()
    .get(sha256);
  return id == null ? null : getReviewEvent(id);
}

/** By all verdicts in force on the design: those of older versions took nothing back. */
export function entriesAddedFor(sha256: string): number[] {
  return dbService.connection
    .prepare<[string], { entryIds: string }>(
      "SELECT entry_ids_json AS entryIds FROM risk_review_events WHERE sha256 = ? AND undone_at IS NULL",
    )
    .all(sha256)
    .flatMap(({ entryIds }) => storedIds(entryIds));
}

/** Reviews of older versions left no event, so this need not be "unreviewed". */
export function getReviewBeforeEvents(sha256: string): InfringementReview {
  const review = dbService.connection
    .prepare<[string], InfringementReview>(
      "SELECT old_review FROM risk_review_events WHERE sha256 = ? ORDER BY id LIMIT 1",
    )
    .pluck()
    .get(sha256);
  return review ?? "unreviewed";
}

export function markReviewEventUndone(id: number): void {
  dbService.connection
    .prepare("UPDATE risk_review_events SET undone_at = datetime('now') WHERE id = ?")
    .run(id);
}

/** Those in force, newest first: the group's own and its images'. */
export function getGroupEvents(groupKey: string): { id: number; sha256: string }[] {
  return dbService.connection
    .prepare<[string], { id: number; sha256: string }>(
      "SELECT id, sha256 FROM risk_review_events WHERE group_key = ? AND undone_at IS NULL ORDER BY id DESC",
    )
    .all(groupKey);
}

function toEvent(row: EventRow): InfringementReviewEvent {
  return { ...row, finding: storedRecord(row.finding) };
}

function storedIds(json: string | null): number[] {
  return storedList(json).filter((id) => typeof id === "number");
}
