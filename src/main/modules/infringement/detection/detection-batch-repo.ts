// Past checks. Each keeps its whole summary, because later checks rewrite the results of its images.

import { storedRecord } from "@main/lib/stored-json";
import { dbService } from "@main/services/db";
import type { InfringementDetectionBatch, InfringementSummary } from "@shared/types";

export function saveDetectionBatch(summary: InfringementSummary): void {
  dbService.connection
    .prepare(`
      INSERT INTO infringement_batches (
        batch_id, scanned_at, total, high, medium, none_count, not_checked, cloud_called, cache_hits, coverage,
        summary_json
      ) VALUES (
        @batchId, @scannedAt, @total, @high, @medium, @none, @notChecked, @cloudCalled, @cacheHits, @coverage,
        @summaryJson
      ) ON CONFLICT (batch_id) DO UPDATE SET summary_json = @summaryJson`)
    .run({ ...summary, summaryJson: JSON.stringify(summary) });
}

export function listDetectionBatches(limit = 20): InfringementDetectionBatch[] {
  return dbService.connection
    .prepare<[number], InfringementDetectionBatch>(`
      SELECT batch_id AS batchId, scanned_at AS scannedAt, total, high, medium, none_count AS none,
        not_checked AS notChecked, cloud_called AS cloudCalled, cache_hits AS cacheHits, coverage,
        created_at AS createdAt
      FROM infringement_batches ORDER BY created_at DESC, scanned_at DESC LIMIT ?`)
    .all(limit);
}

/** With the reviews as they were when the check ended. */
export function getDetectionBatch(batchId: string): InfringementSummary | null {
  return storedRecord(
    dbService.connection
      .prepare<[string], string>("SELECT summary_json FROM infringement_batches WHERE batch_id = ?")
      .pluck()
      .get(batchId),
  );
}
