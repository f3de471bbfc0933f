// The last result of every content that was checked, with its review. All copies of a design share one row.

import { storedList, storedRecord } from "@main/lib/stored-json";
import { dbService } from "@main/services/db";
import { fileNameOf } from "@shared/filename";
import { classifyExportGroup } from "@shared/infringement-groups";
import type { InfringementBadgeInfo, InfringementHistoryItem, InfringementReview } from "@shared/types";
import { asOfNow } from "./as-of-now";
import { judgeAnswersAnew } from "./cloud-evidence";
import type { CachedInfringementResult } from "./rules";

type ResultWrite = Omit<CachedInfringementResult, "path" | "filename" | "fromCache" | "review"> & {
  filePath: string;
};

type ResultRow = Omit<
  CachedInfringementResult,
  "filename" | "fromCache" | "findings" | "signals" | "cloudCalled" | "cloudRaw"
> & {
  findings: string;
  signals: string;
  cloudCalled: number;
  cloudRaw: string | null;
};

const RESULT_COLUMNS = `
  sha256, file_path AS path, phash, conclusion, coverage, findings_json AS findings, signals_json AS signals,
  cloud_called AS cloudCalled, cloud_raw_json AS cloudRaw, risk_revision AS riskRevision, review,
  batch_id AS batchId`;

/** As the check left it. Whoever shows or judges the design takes `getCurrentResult`. */
export function getCachedResult(sha256: string): CachedInfringementResult | null {
  const row = dbService.connection
    .prepare<[string], ResultRow>(`SELECT ${RESULT_COLUMNS} FROM infringement_results WHERE sha256 = ?`)
    .get(sha256);
  return row ? toResult(row) : null;
}

export function getCurrentResult(sha256: string): CachedInfringementResult | null {
  const stored = getCachedResult(sha256);
  return stored && (asOfNow([stored])[0] ?? null);
}

/** The review stays, also one that was made while the check ran. */
export function saveResult(result: ResultWrite): void {
  dbService.connection
    .prepare(`
      INSERT INTO infringement_results (
        file_path, sha256, phash, conclusion, coverage, findings_json, signals_json, cloud_called,
        cloud_raw_json, risk_revision, batch_id
      ) VALUES (
        @filePath, @sha256, @phash, @conclusion, @coverage, @findings, @signals, @cloudCalled,
        @cloudRaw, @riskRevision, @batchId
      ) ON CONFLICT (sha256) DO UPDATE SET
        file_path = @filePath, phash = @phash, conclusion = @conclusion, coverage = @coverage,
        findings_json = @findings, signals_json = @signals, cloud_called = @cloudCalled,
        cloud_raw_json = @cloudRaw, risk_revision = @riskRevision, batch_id = @batchId,
        created_at = datetime('now')`)
    .run({
      ...result,
      findings: JSON.stringify(result.findings),
      signals: JSON.stringify(result.signals),
      cloudCalled: Number(result.cloudCalled),
      cloudRaw: result.cloudRaw && JSON.stringify(result.cloudRaw),
    });
}

export function getReview(sha256: string): InfringementReview {
  const review = dbService.connection
    .prepare<[string], InfringementReview>("SELECT review FROM infringement_results WHERE sha256 = ?")
    .pluck()
    .get(sha256);
  return review ?? "unreviewed";
}

export function getCloudAnswers(sha256: string): CachedInfringementResult["cloudRaw"] {
  return storedRecord(
    dbService.connection
      .prepare<[string], string | null>("SELECT cloud_raw_json FROM infringement_results WHERE sha256 = ?")
      .pluck()
      .get(sha256),
  );
}

export function setReview(sha256: string, review: InfringementReview): void {
  const { changes } = dbService.connection
    .prepare("UPDATE infringement_results SET review = ?, reviewed_at = ? WHERE sha256 = ?")
    .run(review, review === "unreviewed" ? null : new Date().toISOString(), sha256);
  if (changes === 0) throw new Error("该图片的检测记录不存在（可能已被重检覆盖）");
}

/** A content that was never checked is absent. */
export function findCachedResults(shas: readonly string[]): CachedInfringementResult[] {
  return dbService.connection
    .prepare<[string], ResultRow>(
      `SELECT ${RESULT_COLUMNS} FROM infringement_results WHERE sha256 IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(shas))
    .map(toResult);
}

export function badges(shas: readonly string[]): Record<string, InfringementBadgeInfo> {
  return Object.fromEntries(
    asOfNow(findCachedResults(shas)).map((result) => {
      const { sha256, conclusion, coverage, review } = result;
      return [sha256, { sha256, conclusion, coverage, review, exportGroup: classifyExportGroup(result) }];
    }),
  );
}

export function listHistory(limit: number): InfringementHistoryItem[] {
  const rows = dbService.connection
    .prepare<[number], ResultRow & Pick<InfringementHistoryItem, "createdAt" | "reviewedAt">>(`
      SELECT ${RESULT_COLUMNS}, created_at AS createdAt, reviewed_at AS reviewedAt FROM infringement_results
      ORDER BY created_at DESC, id DESC LIMIT ?`)
    .all(limit);
  const results = rows.map(({ createdAt, reviewedAt, ...row }) => {
    const { cloudRaw: _answers, ...result } = toResult(row);
    return { ...result, createdAt, reviewedAt };
  });
  return asOfNow(results);
}

function toResult(row: ResultRow): CachedInfringementResult {
  return judgeAnswersAnew<CachedInfringementResult>({
    ...row,
    // The Windows rules split at both kinds of slash, whichever system stored the path.
    filename: fileNameOf(row.path),
    fromCache: true,
    findings: storedList(row.findings),
    signals: storedList(row.signals),
    cloudCalled: row.cloudCalled === 1,
    cloudRaw: storedRecord(row.cloudRaw),
  });
}
