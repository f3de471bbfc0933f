// Reads the entries of the risk library.

import { storedTexts, storedValue } from "@main/lib/stored-json";
import { patternOfAny } from "@main/lib/word-pattern";
import { dbService } from "@main/services/db";
import { isRecord } from "@shared/is-record";
import type { Page, RiskEntry, RiskListQuery, RiskMergedSnapshot, RiskSource } from "@shared/types";
import { falsePositiveRate, healthSuggestion } from "./rules";

/**
 * These have no column of their own under that name; toEntry works them out for each row.
 */
type Derived = "keywords" | "mergedRecords" | "falsePositiveRate" | "healthSuggestion";
/**
 * SQLite has no booleans, so these arrive as 0 or 1 and toEntry converts them.
 */
type Flag = "hasEmbedding" | "enabled" | "demoted";
type EntryRow = Omit<RiskEntry, Derived | Flag> &
  Record<Flag, number> & { keywordsJson: string; extraJson: string | null };

/**
 * The aliases must equal the field names of RiskEntry, since toEntry spreads the row as it is. A
 * column without its alias would reach callers under its database name.
 */
const SELECT_ENTRIES = `
  SELECT id, source, verdict, kind, category, title, description, platform, image_path AS imagePath,
    original_path AS originalPath, sha256, phash, score, keywords_json AS keywordsJson,
    external_ref AS externalRef, product_id AS productId, embedding_status = 'ok' AS hasEmbedding,
    extra_json AS extraJson, enabled, demoted, nullif(negative_of, '') AS negativeOf, hit_count AS hitCount,
    confirmed_risk AS confirmedRisk, false_positive AS falsePositive, nullif(batch_id, '') AS batchId,
    created_at AS createdAt
  FROM risk_entries`;

/**
 * A condition whose parameter is null lets every row pass, so one statement serves all
 * combinations of filters. The control character between the searched fields keeps a search from
 * matching across the end of one and the start of the next, and concat_ws skips fields that are
 * null.
 */
const LIST_FILTER = `
  WHERE (@source IS NULL OR source = @source) AND (@category IS NULL OR category = @category)
    AND (@kind IS NULL OR kind = @kind) AND (@enabled IS NULL OR enabled = @enabled)
    AND (@pattern IS NULL
      OR text_matches(concat_ws(char(31), title, keywords_json, external_ref, product_id), @pattern))`;

/**
 * Count and page share one filter, so `total` tells how many entries match in all, not how many
 * are on this page.
 */
export async function list(query: RiskListQuery): Promise<Page<RiskEntry>> {
  // An empty choice means no filter. `enabled` is compared with null instead, because false is a
  // filter too: it becomes 0 and lists the entries that are switched off.
  const filter = {
    source: query.source || null,
    category: query.category || null,
    kind: query.kind || null,
    enabled: query.enabled == null ? null : Number(query.enabled),
    pattern: query.search ? patternOfAny([query.search]) : null,
  };
  const { connection } = dbService;
  const [[total = 0], rows] = await Promise.all([
    connection.readAside<number>(`SELECT count(*) FROM risk_entries ${LIST_FILTER}`, filter, "value"),
    connection.readAside<EntryRow>(
      `${SELECT_ENTRIES} ${LIST_FILTER} ORDER BY id DESC LIMIT @limit OFFSET @offset`,
      { ...filter, limit: query.limit, offset: query.offset },
    ),
  ]);
  return { items: rows.map(toEntry), total };
}

/** Oldest first, read page by page as the caller goes on. */
export function* readEntries(): Iterable<RiskEntry> {
  // Pages go by the last id seen, not by an offset, so entries deleted while the caller is reading
  // don't make later ones slip past.
  const rows = dbService.connection.readInPages<EntryRow>(
    `${SELECT_ENTRIES} WHERE id > ? ORDER BY id LIMIT ?`,
  );
  for (const row of rows) yield toEntry(row);
}

export function getById(id: number): RiskEntry | null {
  return findEntry("id = ?", id);
}

/**
 * Finds entries that are switched off as well. The refusal of known images depends on this.
 */
export function getBySha256(sha256: string): RiskEntry | null {
  return findEntry("sha256 = ?", sha256);
}

export function existsSha256(sha256: string): boolean {
  return getBySha256(sha256) !== null;
}

/**
 * A reference counts within its source only; the same text from another source is another entry.
 */
export function getByExternalRef(source: RiskSource, externalRef: string): RiskEntry | null {
  return findEntry("source = ? AND external_ref = ?", source, externalRef);
}

/** Images are never told by their title. */
export function getBySourceTitle(source: RiskSource, title: string): RiskEntry | null {
  return findEntry("source = ? AND title = ? AND kind <> 'image'", source, title);
}

/**
 * The prefix must be in the same letter case as the stored digests. For "ab" the range runs from
 * "ab" up to "abg", which takes in "ab3f…" and "abff…" but not "ac…".
 */
export function getByShaPrefix(prefix: string): RiskEntry | null {
  // "g" sorts after every hexadecimal digit, and a range can use the index.
  return findEntry("sha256 >= ? AND sha256 < ?", prefix, `${prefix}g`);
}

/**
 * `condition` becomes part of the SQL text, so pass fixed text there and anything variable through
 * `values`. There is no ORDER BY: where several rows fit, don't rely on which one comes back.
 */
function findEntry(condition: string, ...values: (string | number)[]): RiskEntry | null {
  const row = dbService.connection
    .prepare<unknown[], EntryRow>(`${SELECT_ENTRIES} WHERE ${condition} LIMIT 1`)
    .get(...values);
  return row ? toEntry(row) : null;
}

/**
 * The two JSON texts are taken out of the row before the spread, so that they don't end up in the
 * entry beside their parsed forms.
 */
function toEntry({ keywordsJson, extraJson, ...row }: EntryRow): RiskEntry {
  return {
    ...row,
    keywords: storedTexts(keywordsJson),
    mergedRecords: storedSnapshots(extraJson),
    hasEmbedding: row.hasEmbedding === 1,
    enabled: row.enabled === 1,
    demoted: row.demoted === 1,
    falsePositiveRate: falsePositiveRate(row.confirmedRisk, row.falsePositive),
    healthSuggestion: healthSuggestion(row.hitCount, row.confirmedRisk, row.falsePositive),
  };
}

/** Older versions stored the bare list. */
function storedSnapshots(json: string | null): RiskMergedSnapshot[] {
  // Both `{"records": […]}` and a bare `[…]` give the list. Anything else gives an empty one, so
  // callers can filter and spread without a check.
  const extra = storedValue(json);
  const records = isRecord(extra) ? extra.records : extra;
  return Array.isArray(records) ? records : [];
}
