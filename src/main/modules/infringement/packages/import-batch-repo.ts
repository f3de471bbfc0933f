// What each package import did to the risk library, kept for its report and its roll-back.

import { storedRecord } from "@main/lib/stored-json";
import { dbService } from "@main/services/db";
import type { RiskImportBatch, RiskPackageImportSummary } from "@shared/types";

/**
 * The two times are left out because createImportBatch writes neither column.
 */
export interface ImportBatchWrite extends Omit<RiskImportBatch, "importedAt" | "rolledBackAt"> {
  summary: unknown;
}

export interface ImportBatchItem {
  entryId: number;
  action: "new" | "merged" | "negative";
}

/** Keeps the batch's counts up as well, for an import that is killed before it can write them. */
export function addImportBatchItem(
  batchId: string,
  entryId: number,
  action: ImportBatchItem["action"],
): void {
  dbService.connection
    .prepare("INSERT INTO risk_import_batch_items (batch_id, entry_id, action) VALUES (?, ?, ?)")
    .run(batchId, entryId, action);
  // A comparison counts as 1 or 0 in SQLite, so 'new' raises imported by one, 'merged' raises
  // merged, and 'negative' changes neither. The batch's row must already exist, since an UPDATE
  // that finds no row changes nothing and raises no error.
  dbService.connection
    .prepare(`
      UPDATE risk_import_batches SET imported = imported + (@action = 'new'), merged = merged + (@action = 'merged')
      WHERE batch_id = @batchId`)
    .run({ batchId, action });
}

export function getBatchItems(batchId: string): ImportBatchItem[] {
  return dbService.connection
    .prepare<[string], ImportBatchItem>(
      "SELECT entry_id AS entryId, action FROM risk_import_batch_items WHERE batch_id = ? ORDER BY id",
    )
    .all(batchId);
}

/** For each entry, a batch in force that has merged into it. */
export function mergingBatches(exceptBatchId: string): Map<number, string> {
  const rows = dbService.connection
    .prepare<[string], [number, string]>(`
      SELECT entry_id, batch_id FROM risk_import_batch_items JOIN risk_import_batches USING (batch_id)
      WHERE action = 'merged' AND rolled_back_at IS NULL AND batch_id <> ?`)
    .raw()
    .all(exceptBatchId);
  // Each raw row is an [entry, batch] pair, as the Map constructor needs. With several batches for
  // one entry the last row read wins: [7, "a"] and then [7, "b"] leave 7 with "b". The query sets
  // no order, so do not rely on which one is named.
  return new Map(rows);
}

/**
 * Excludes no batch, so one being rolled back still counts until markBatchRolledBack has run.
 * Undefined when no batch in force has merged into the entry.
 */
export function mergingBatchOf(entryId: number): string | undefined {
  return dbService.connection
    .prepare<[number], string>(`
      SELECT batch_id FROM risk_import_batch_items JOIN risk_import_batches USING (batch_id)
      WHERE entry_id = ? AND action = 'merged' AND rolled_back_at IS NULL`)
    .pluck()
    .get(entryId);
}

/** A second call for the same batch brings its counts and its summary up to date. */
export function createImportBatch(batch: ImportBatchWrite): void {
  // The counts are set, not added, so they must be totals: with 3 counted by addImportBatchItem
  // and 5 passed here, the row says 5. Path, source and total keep the values of the first call.
  dbService.connection
    .prepare(`
      INSERT INTO risk_import_batches (batch_id, package_path, source, total, imported, merged, duplicated, summary_json)
      VALUES (@batchId, @packagePath, @source, @total, @imported, @merged, @duplicated, @summary)
      ON CONFLICT (batch_id) DO UPDATE SET
        imported = @imported, merged = @merged, duplicated = @duplicated, summary_json = @summary`)
    .run({ ...batch, summary: JSON.stringify(batch.summary) });
}

export function listImportBatches(limit = 20): RiskImportBatch[] {
  // Batches with the same import time fall back to rowid, so the later one still comes first.
  return dbService.connection
    .prepare<[number], RiskImportBatch>(`
      SELECT batch_id AS batchId, package_path AS packagePath, source, imported_at AS importedAt, total,
        imported, merged, duplicated, rolled_back_at AS rolledBackAt
      FROM risk_import_batches ORDER BY imported_at DESC, rowid DESC LIMIT ?`)
    .all(limit);
}

export function getImportBatchSummary(batchId: string): RiskPackageImportSummary | null {
  return storedRecord(
    dbService.connection
      .prepare<[string], string | null>("SELECT summary_json FROM risk_import_batches WHERE batch_id = ?")
      .pluck()
      .get(batchId),
  );
}

/**
 * Items and counts stay; the time alone takes the batch out of mergingBatches and mergingBatchOf.
 */
export function markBatchRolledBack(batchId: string): void {
  dbService.connection
    .prepare("UPDATE risk_import_batches SET rolled_back_at = datetime('now') WHERE batch_id = ?")
    .run(batchId);
}
