// What a check compares a design with: the entries that can match, and their vectors.

import { storedList, storedTexts } from "@main/lib/stored-json";
import { dbService } from "@main/services/db";
import type { VectorSpace } from "@main/services/embedding";
import { type Composition, compositionFromText, compositionToText, phashFromHex } from "@main/services/hash";
import { fromBlob, toBlob, toRowId } from "@main/services/vector";
import type { RiskEntry } from "@shared/types";
import { changeLibrary } from "./revision-repo";

type StoredAsIs = Pick<
  RiskEntry,
  "id" | "title" | "kind" | "category" | "verdict" | "sha256" | "description" | "imagePath"
>;

export interface RiskMatchEntry extends StoredAsIs {
  demoted: boolean;
  phash: bigint | null;
  /** None until a check has computed them, which takes the picture. */
  compositions: Composition[];
  hasEmbedding: boolean;
  keywords: string[];
}

export type EntryPicture = Pick<RiskEntry, "id" | "imagePath" | "sha256">;

type MatchRow = StoredAsIs &
  Record<"demoted" | "hasEmbedding", number> &
  Record<"phash" | "compositions", string | null> & { keywords: string };

const TAKES_PART = "enabled = 1 AND verdict <> 'normal' AND kind <> 'negative'";

const SELECT_MATCHING = `
  SELECT id, title, kind, category, verdict, demoted, sha256, phash, keywords_json AS keywords, description,
    image_path AS imagePath, compositions_json AS compositions, embedding_status = 'ok' AS hasEmbedding
  FROM risk_entries WHERE ${TAKES_PART}`;

/** The entries that could match anything at all. */
export function countEffectiveEntries(): number {
  const count = dbService.connection
    .prepare<[], number>(`
      SELECT count(*) FROM risk_entries
      WHERE ${TAKES_PART} AND (image_path IS NOT NULL AND sha256 IS NOT NULL OR keywords_json <> '[]')`)
    .pluck()
    .get();
  return count ?? 0;
}

export function loadMatchIndex(): RiskMatchEntry[] {
  return dbService.connection.prepare<[], MatchRow>(`${SELECT_MATCHING} ORDER BY id`).all().map(toMatchEntry);
}

/** The entries of the very same files, by their digest. */
export function matchContents(shas: readonly string[]): Map<string, RiskMatchEntry> {
  const entries = dbService.connection
    .prepare<[string], MatchRow>(
      // Of several, the first counts, as in a check.
      `${SELECT_MATCHING} AND sha256 IN (SELECT value FROM json_each(?)) ORDER BY id DESC`,
    )
    .all(JSON.stringify(shas))
    .map(toMatchEntry);
  return new Map(entries.map((entry) => [entry.sha256 ?? "", entry]));
}

export function hasEmbeddings(): boolean {
  return (
    dbService.connection.prepare("SELECT 1 FROM risk_entries WHERE embedding_status = 'ok'").get() !==
    undefined
  );
}

/** The pictures that take part in matching and can be found only by their hashes. */
export function listEntriesWithoutVector(): EntryPicture[] {
  return dbService.connection
    .prepare<[], EntryPicture>(`
      SELECT id, image_path AS imagePath, sha256 FROM risk_entries
      WHERE ${TAKES_PART} AND image_path IS NOT NULL AND embedding_status <> 'ok' ORDER BY id`)
    .all();
}

export function listEntriesWithoutCompositions(): EntryPicture[] {
  return dbService.connection
    .prepare<[], EntryPicture>(`
      SELECT id, image_path AS imagePath, sha256 FROM risk_entries
      WHERE ${TAKES_PART} AND image_path IS NOT NULL AND compositions_json IS NULL ORDER BY id`)
    .all();
}

export function putCompositions(id: number, compositions: Composition[]): void {
  changeLibrary(() =>
    dbService.connection
      .prepare("UPDATE risk_entries SET compositions_json = ? WHERE id = ?")
      .run(JSON.stringify(compositions.map(compositionToText)), id),
  );
}

/** Whether the stored vectors were made by this model. */
export function holdsVectorSpace(space: VectorSpace): boolean {
  const stored = dbService.connection
    .prepare("SELECT value FROM risk_library_meta WHERE key = 'vector_space'")
    .pluck()
    .get();
  return stored === spaceText(space);
}

/** Drops the vectors of any other model: compared with this one's, they would give meaningless numbers. */
export function adoptVectorSpace(space: VectorSpace): void {
  if (holdsVectorSpace(space)) return;
  const { connection } = dbService;
  dbService.transaction(() => {
    connection.prepare("DELETE FROM vec_risk_embeddings").run();
    connection.prepare("UPDATE risk_entries SET embedding_status = 'pending'").run();
    connection
      .prepare("INSERT OR REPLACE INTO risk_library_meta (key, value) VALUES ('vector_space', ?)")
      .run(spaceText(space));
  });
}

function spaceText({ specVersion, modelIdentity }: VectorSpace): string {
  return JSON.stringify([specVersion, modelIdentity]);
}

/**
 * A change of the library, since stored all-clears were made without this vector. An entry that was deleted
 * while its vector was computed gets none.
 */
export function putEmbedding(id: number, vector: Float32Array, space: VectorSpace): void {
  const { connection } = dbService;
  changeLibrary(() => {
    adoptVectorSpace(space);
    const { changes } = connection
      .prepare("UPDATE risk_entries SET embedding_status = 'ok' WHERE id = ?")
      .run(id);
    if (changes === 0) return;
    removeEmbedding(id);
    connection
      .prepare("INSERT INTO vec_risk_embeddings (rowid, embedding) VALUES (?, ?)")
      .run(toRowId(id), toBlob(vector));
  });
}

export function removeEmbedding(id: number): void {
  dbService.connection.prepare("DELETE FROM vec_risk_embeddings WHERE rowid = ?").run(toRowId(id));
}

/** Of the given entries, in their order. A thousand take 10 ms or more, so a whole library is read in slices. */
export function readEmbeddings(ids: readonly number[]): [entryId: number, vector: Float32Array][] {
  return dbService.connection
    .prepare<[string], [number, Buffer]>(`
      SELECT stored.rowid, stored.embedding FROM json_each(?) AS wanted
      CROSS JOIN vec_risk_embeddings AS stored ON stored.rowid = wanted.value`)
    .raw()
    .all(JSON.stringify(ids))
    .map(([entryId, blob]) => [entryId, fromBlob(blob)]);
}

function toMatchEntry(row: MatchRow): RiskMatchEntry {
  return {
    ...row,
    demoted: row.demoted === 1,
    hasEmbedding: row.hasEmbedding === 1,
    phash: phashFromHex(row.phash),
    compositions: storedList<string>(row.compositions).map(compositionFromText),
    keywords: storedTexts(row.keywords),
  };
}
