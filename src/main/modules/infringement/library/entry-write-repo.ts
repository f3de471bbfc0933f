// Changes the entries of the risk library. Image files are never touched.

import { dbService } from "@main/services/db";
import type { RiskEntry, RiskMergedSnapshot } from "@shared/types";
import { setCounters } from "./counter-repo";
import { takeEntryId } from "./entry-id-repo";
import { existsSha256, getById } from "./entry-repo";
import { removeEmbedding } from "./match-repo";
import { changeLibrary } from "./revision-repo";
import { mostAuthoritative, withSnapshots } from "./rules";

type MainFields = Pick<RiskEntry, "source" | "verdict" | "category" | "title">;
type Details = Pick<RiskEntry, "description" | "platform" | "score" | "externalRef" | "productId">;
type ImageFields = Pick<RiskEntry, "imagePath" | "originalPath" | "sha256" | "phash">;

/**
 * Only the main fields are required. insertAs fills the rest: kind "image", switched on, not
 * demoted, created now, and null or an empty list elsewhere.
 */
export interface InsertRiskEntry
  extends MainFields,
    Partial<
      Details &
        ImageFields &
        Pick<RiskEntry, "kind" | "keywords" | "negativeOf" | "batchId" | "enabled" | "demoted" | "createdAt">
    > {
  /**
   * The judgements behind the entry. dropSnapshotsByBatch later picks from them which one speaks
   * for it.
   */
  snapshots?: RiskMergedSnapshot[];
}

/** Only a judgement of more weight sets main fields and details. Image fields fill gaps and replace nothing. */
export interface MergeRiskPatch extends Partial<MainFields & Details & ImageFields> {
  /**
   * Added to the entry's own keywords; a merge removes none.
   */
  unionKeywords: string[];
  snapshots: RiskMergedSnapshot[];
}

/**
 * The id is taken and used within one change, so the remembered last id and the new row belong
 * together.
 */
export function insert(entry: InsertRiskEntry): number {
  return changeLibrary(() => {
    const id = takeEntryId();
    insertAs(id, entry);
    return id;
  });
}

/** Puts a deleted entry back under its own id, unless its picture has been entered anew. */
export function restoreEntry({ mergedRecords: snapshots, ...entry }: RiskEntry): void {
  const { id, sha256, confirmedRisk, falsePositive } = entry;
  // Entries without a digest, such as text entries, skip this test and are put back.
  if (sha256 && existsSha256(sha256)) return;
  changeLibrary(() => {
    insertAs(id, { ...entry, snapshots });
    // insertAs writes no counters, so the counts of confirmed and false reports are added to the
    // new row afterwards.
    setCounters([id], "confirmed_risk", confirmedRisk);
    setCounters([id], "false_positive", falsePositive);
  });
}

/**
 * The caller supplies the id: a new one from takeEntryId, or the old one on a restore. Leaving out
 * `enabled` means on and leaving out `demoted` means not demoted, hence the two different
 * comparisons. A restored entry keeps its creation date.
 */
function insertAs(id: number, entry: InsertRiskEntry): void {
  dbService.connection
    .prepare(`
      INSERT INTO risk_entries (
        id, source, verdict, kind, category, title, description, platform, image_path, original_path, sha256,
        phash, score, keywords_json, external_ref, product_id, extra_json, negative_of, batch_id, enabled,
        demoted, created_at
      ) VALUES (
        @id, @source, @verdict, @kind, @category, @title, @description, @platform, @imagePath, @originalPath,
        @sha256, @phash, @score, @keywordsJson, @externalRef, @productId, @extraJson, @negativeOf, @batchId,
        @enabled, @demoted, coalesce(@createdAt, datetime('now'))
      )`)
    .run({
      ...toColumns(entry, entry.keywords ?? [], entry.snapshots ?? []),
      id,
      kind: entry.kind ?? "image",
      negativeOf: entry.negativeOf ?? null,
      batchId: entry.batchId ?? null,
      enabled: Number(entry.enabled !== false),
      demoted: Number(entry.demoted === true),
      createdAt: entry.createdAt ?? null,
    });
}

/**
 * No weights are compared here: every main field or detail in the patch that isn't null replaces
 * the stored one. The caller must leave those fields out when its judgement carries less weight.
 */
export function mergeEntry(id: number, patch: MergeRiskPatch): void {
  const entry = getById(id);
  if (!entry) throw new Error(`合并失败：风险条目 ${id} 不存在`);

  // The entry's own keywords stay in front and duplicates go: ["a", "b"] with ["b", "c"] gives
  // ["a", "b", "c"].
  const keywords = [...new Set([...entry.keywords, ...patch.unionKeywords])];
  const snapshots = withSnapshots(entry.mergedRecords, patch.snapshots);
  changeLibrary(() => update(id, toColumns(patch, keywords, snapshots)));
}

/** The most authoritative of the remaining snapshots speaks for the entry. Null names those of no batch. */
export function dropSnapshotsByBatch(id: number, batchId: string | null): void {
  // An entry that is already gone is passed over, whereas mergeEntry throws.
  const entry = getById(id);
  if (!entry) return;

  // A snapshot without a batch may hold undefined, so it is made null before the comparison. Of
  // batches A, B and none, dropping "B" leaves A and the one of no batch.
  const remaining = entry.mergedRecords.filter((snapshot) => (snapshot.batchId ?? null) !== batchId);
  const latest = entry.mergedRecords.at(-1);
  // Looks at the full list, not at `remaining`: only when this batch made the last judgement, and
  // that switched the entry on, is it switched off again. After a later judgement by another batch
  // it stays on.
  if (latest?.switchedOn && latest.batchId === batchId) setEnabled([id], false);
  const winner = mostAuthoritative(remaining);
  // With no judgement left there is nothing to choose new fields from. The entry keeps its fields
  // and keywords, and just the snapshots are emptied.
  if (!winner) {
    update(id, toColumns({}, entry.keywords, []));
    return;
  }

  // Category and keywords are not taken from the winner and stay as they are. A winner without a
  // title leaves the stored one in place.
  const { source, verdict, title, description, externalRef, productId } = winner;
  const fields = { source, verdict, title: title ?? undefined, description, externalRef, productId };
  changeLibrary(() => update(id, toColumns(fields, entry.keywords, remaining)));
}

/**
 * Takes back an entry that a batch created, or with null a review; answers whether it is gone. Where another
 * batch has judged the same image since, the entry becomes that batch's, and goes with its roll-back.
 * `mergedBy` names such a batch for the merges of older versions, which did not always leave a snapshot.
 */
export function withdrawEntry(entry: RiskEntry, batchId: string | null, mergedBy?: string): boolean {
  // Snapshots without a batch can't inherit, since no roll-back would ever withdraw them. If batch
  // A created the entry and B judged it later, withdrawing A gives it to B and answers false;
  // withdrawing B after that deletes it and answers true.
  const snapshot = entry.mergedRecords.find((other) => other.batchId && other.batchId !== batchId);
  const heir = snapshot?.batchId ?? mergedBy;
  // Dropping the snapshots and naming the heir must succeed together, or the entry would still
  // belong to the batch that was rolled back.
  dbService.transaction(() => {
    if (!heir) return deleteEntries([entry.id]);
    dropSnapshotsByBatch(entry.id, batchId);
    dbService.connection.prepare("UPDATE risk_entries SET batch_id = ? WHERE id = ?").run(heir, entry.id);
  });
  return !heir;
}

/**
 * Goes past changeLibrary: matching doesn't read this column.
 */
export function setNegativeOf(id: number, negativeOf: string): void {
  dbService.connection.prepare("UPDATE risk_entries SET negative_of = ? WHERE id = ?").run(negativeOf, id);
}

/**
 * Decides whether the entry takes part in matching at all, so it counts as a change of the
 * library.
 */
export function setEnabled(ids: readonly number[], enabled: boolean): void {
  setFlag(ids, "enabled", enabled);
}

/**
 * Matching reads this flag along with the entry, so it counts as a change too.
 */
export function setDemoted(ids: readonly number[], demoted: boolean): void {
  setFlag(ids, "demoted", demoted);
}

/**
 * `delete` is a reserved word and can't name a function, so the name is given on export.
 */
export { deleteEntries as delete };

function deleteEntries(ids: readonly number[]): void {
  // Without ids nothing changes, so the revision is left alone.
  if (ids.length === 0) return;
  changeLibrary(() => {
    for (const id of ids) {
      // The vector lies in a table of its own under the entry's id, and deleting the entry's row
      // doesn't name that table.
      removeEmbedding(id);
      dbService.connection.prepare("DELETE FROM risk_entries WHERE id = ?").run(id);
    }
  });
}

/**
 * The ids travel as one JSON parameter, so a long list can't run into SQLite's limit on bound
 * values. The column name can't be bound; its type restricts it to two fixed names.
 */
function setFlag(ids: readonly number[], column: "enabled" | "demoted", isOn: boolean): void {
  if (ids.length === 0) return;
  changeLibrary(() =>
    dbService.connection
      .prepare(`UPDATE risk_entries SET ${column} = ? WHERE id IN (SELECT value FROM json_each(?))`)
      .run(Number(isOn), JSON.stringify(ids)),
  );
}

/** A null never clears a column. */
function update(id: number, columns: ReturnType<typeof toColumns>): void {
  // The order inside coalesce decides who wins. With the parameter first, a new value replaces the
  // old; with the column first, as for the image fields, a stored value stays and only a gap is
  // filled. Keywords and snapshots are always overwritten, so pass the complete lists.
  dbService.connection
    .prepare(`
      UPDATE risk_entries SET
        source = coalesce(@source, source), verdict = coalesce(@verdict, verdict),
        category = coalesce(@category, category), title = coalesce(@title, title),
        description = coalesce(@description, description), platform = coalesce(@platform, platform),
        score = coalesce(@score, score), external_ref = coalesce(@externalRef, external_ref),
        product_id = coalesce(@productId, product_id), keywords_json = @keywordsJson, extra_json = @extraJson,
        image_path = coalesce(image_path, @imagePath), original_path = coalesce(original_path, @originalPath),
        sha256 = coalesce(sha256, @sha256), phash = coalesce(phash, @phash)
      WHERE id = @id`)
    .run({ ...columns, id });
}

/**
 * Gives every named parameter a value, null where a field is missing, because the statements name
 * them all and undefined can't be bound. The `records` wrapper is the form that entry-repo unpacks
 * on reading.
 */
function toColumns(
  fields: Partial<MainFields & Details & ImageFields>,
  keywords: string[],
  snapshots: RiskMergedSnapshot[],
) {
  return {
    source: fields.source ?? null,
    verdict: fields.verdict ?? null,
    category: fields.category ?? null,
    title: fields.title ?? null,
    description: fields.description ?? null,
    platform: fields.platform ?? null,
    score: fields.score ?? null,
    externalRef: fields.externalRef ?? null,
    productId: fields.productId ?? null,
    imagePath: fields.imagePath ?? null,
    originalPath: fields.originalPath ?? null,
    sha256: fields.sha256 ?? null,
    phash: fields.phash ?? null,
    keywordsJson: JSON.stringify(keywords),
    extraJson: JSON.stringify({ records: snapshots }),
  };
}
