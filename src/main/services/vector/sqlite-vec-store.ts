import { TimeSlice } from "@main/lib/time-slice";
import type { DbService } from "@main/services/db";
import { AppError } from "@shared/errors";
import { cosineSimilarity } from "./similarity";
import type {
  ExportedVector,
  ImageVector,
  ScopedSearchResult,
  VectorSearchResult,
  VectorStore,
} from "./vector-store";

/** sqlite-vec refuses to look for more neighbours than this. */
const MAX_NEIGHBOURS = 4096;
/** A neighbour query reads the whole table, however few rows are wanted: fetching a few is quicker. */
const SMALL_SCOPE = 1000;
/** A vector that lies far from the previous one takes up to half a millisecond to reach. */
const SLICE_SIZE = 64;
const EXPORT_PAGE_SIZE = 250;

export class SqliteVecStore implements VectorStore {
  constructor(private readonly dbService: DbService) {}

  upsert(imageId: number, vec: Float32Array): void {
    this.bulkUpsert([{ imageId, vec }]);
  }

  remove(imageId: number): void {
    this.dbService.connection.prepare("DELETE FROM vec_embeddings WHERE rowid = ?").run(toRowId(imageId));
  }

  searchTopK(vec: Float32Array, k: number): VectorSearchResult[] {
    // For unit vectors, distance² = 2 − 2·cosine.
    return this.dbService.connection
      .prepare<[Buffer, number], VectorSearchResult>(`
        SELECT rowid AS imageId, 1 - distance * distance / 2 AS similarity FROM vec_embeddings
        WHERE embedding MATCH ? AND k = ? ORDER BY distance`)
      .all(toBlob(vec), Math.min(k, MAX_NEIGHBOURS));
  }

  async searchWithin(vec: Float32Array, imageIds: readonly number[], k: number): Promise<ScopedSearchResult> {
    if (imageIds.length <= SMALL_SCOPE || k > MAX_NEIGHBOURS) {
      const hits: VectorSearchResult[] = [];
      for await (const vectors of this.readSlices(imageIds)) hits.push(...rank(vec, vectors));
      return { hits: hits.sort(bySimilarity).slice(0, k), compared: hits.length };
    }
    const [nearestIds, compared] = await Promise.all([
      this.findNearestIds(vec, imageIds, k),
      this.countAmong(imageIds),
    ]);
    return { hits: rank(vec, this.getMany(nearestIds)), compared };
  }

  getMany(imageIds: readonly number[]): Map<number, Float32Array> {
    if (imageIds.length === 0) return new Map();
    // With `rowid IN (…)` sqlite-vec walks the whole table; the join makes it look each id up.
    const rows = this.dbService.connection
      .prepare<[string], [number, Buffer]>(`
        SELECT stored.rowid, stored.embedding FROM json_each(?) AS wanted
        CROSS JOIN vec_embeddings AS stored ON stored.rowid = wanted.value`)
      .raw()
      .all(JSON.stringify(inStorageOrder(imageIds)));
    return new Map(rows.map(([imageId, blob]) => [imageId, fromBlob(blob)]));
  }

  async *readSlices(imageIds: readonly number[]): AsyncIterable<Map<number, Float32Array>> {
    const ordered = inStorageOrder(imageIds);
    const time = new TimeSlice();
    for (let start = 0; start < ordered.length; start += SLICE_SIZE) {
      await time.yieldIfSpent();
      yield this.getMany(ordered.slice(start, start + SLICE_SIZE));
    }
  }

  count(): number {
    return (
      this.dbService.connection
        .prepare<[], number>("SELECT count(*) FROM vec_embeddings_rowids")
        .pluck()
        .get() ?? 0
    );
  }

  bulkUpsert(items: readonly ImageVector[]): void {
    const rows = items.map(({ imageId, vec }) => ({ rowId: toRowId(imageId), blob: toBlob(vec) }));
    const { connection } = this.dbService;
    const remove = connection.prepare("DELETE FROM vec_embeddings WHERE rowid = ?");
    const insert = connection.prepare("INSERT INTO vec_embeddings (rowid, embedding) VALUES (?, ?)");
    this.dbService.transaction(() => {
      for (const { rowId, blob } of rows) {
        // A vec0 table knows neither REPLACE nor ON CONFLICT.
        remove.run(rowId);
        insert.run(rowId, blob);
      }
    });
  }

  async planReplacement(items: readonly ImageVector[]): Promise<() => void> {
    const toWrite = byImageId(items);
    const outdated: number[] = [];
    const slice = new TimeSlice();
    for (const { imageId, embedding } of this.exportAll()) {
      const wanted = toWrite.get(imageId);
      if (wanted && embedding.equals(toBlob(wanted.vec))) toWrite.delete(imageId);
      else outdated.push(imageId);
      // Deleting a vector takes longer than writing one.
      if (outdated.length > items.length / 4) return () => this.startAfresh(items);
      if (slice.isSpent) await slice.yieldIfSpent();
    }
    return () => {
      for (const imageId of outdated) this.remove(imageId);
      this.bulkUpsert([...toWrite.values()]);
    };
  }

  exportPage(offset: number, limit: number): ExportedVector[] {
    // Skipping rows of the virtual table would read each of them; its plain list of row ids skips for nothing.
    return this.dbService.connection
      .prepare<[number, number], ExportedVector>(`
        SELECT stored.rowid AS imageId, stored.embedding
        FROM (SELECT rowid AS id FROM vec_embeddings_rowids ORDER BY rowid LIMIT ? OFFSET ?) AS page
        CROSS JOIN vec_embeddings AS stored ON stored.rowid = page.id`)
      .all(limit, offset);
  }

  *exportAll(): Iterable<ExportedVector> {
    for (let offset = 0; ; offset += EXPORT_PAGE_SIZE) {
      const page = this.exportPage(offset, EXPORT_PAGE_SIZE);
      yield* page;
      if (page.length < EXPORT_PAGE_SIZE) return;
    }
  }

  /** A new table, because sqlite-vec empties one vector by vector. */
  private startAfresh(items: readonly ImageVector[]): void {
    const { connection } = this.dbService;
    const definition = connection
      .prepare<[], string>("SELECT sql FROM sqlite_schema WHERE name = 'vec_embeddings'")
      .pluck()
      .get();
    connection.exec(`DROP TABLE vec_embeddings; ${definition}`);
    const insert = connection.prepare("INSERT INTO vec_embeddings (rowid, embedding) VALUES (?, ?)");
    for (const { imageId, vec } of byImageId(items).values()) insert.run(toRowId(imageId), toBlob(vec));
  }

  private findNearestIds(vec: Float32Array, imageIds: readonly number[], k: number): Promise<number[]> {
    return this.dbService.connection.readAside(
      `SELECT rowid FROM vec_embeddings
      WHERE embedding MATCH @vec AND k = @k AND rowid IN (SELECT value FROM json_each(@ids))`,
      { vec: toBlob(vec), k, ids: JSON.stringify(imageIds) },
      "value",
    );
  }

  private async countAmong(imageIds: readonly number[]): Promise<number> {
    // sqlite-vec lists its row ids in a plain table, which answers several times faster than the virtual one.
    const [count = 0] = await this.dbService.connection.readAside<number>(
      "SELECT count(*) FROM vec_embeddings_rowids WHERE rowid IN (SELECT value FROM json_each(@ids))",
      { ids: JSON.stringify(imageIds) },
      "value",
    );
    return count;
  }
}

/** Ids may come from another machine's snapshot. A number would be bound as a float, which vec0 refuses. */
export function toRowId(imageId: number): bigint {
  if (!Number.isSafeInteger(imageId) || imageId < 0) {
    throw new AppError("E_PARAM", `向量写入拒绝：非法 rowid ${imageId}`);
  }
  return BigInt(imageId);
}

/** A host that writes during a pull may send an id on two pages; the later one counts. */
function byImageId(items: readonly ImageVector[]): Map<number, ImageVector> {
  return new Map(items.map((item) => [item.imageId, item]));
}

export function toBlob(vec: Float32Array): Buffer {
  return Buffer.from(vec.buffer, vec.byteOffset, vec.byteLength);
}

export function fromBlob(blob: Buffer): Float32Array {
  return new Float32Array(blob.buffer, blob.byteOffset, blob.byteLength / Float32Array.BYTES_PER_ELEMENT);
}

/** Vectors lie in blocks of 2 MB, roughly by id. Jumping between blocks makes reading many times slower. */
function inStorageOrder(imageIds: readonly number[]): number[] {
  return imageIds.toSorted((a, b) => a - b);
}

function rank(query: Float32Array, vectors: Map<number, Float32Array>): VectorSearchResult[] {
  return Array.from(vectors, ([imageId, vec]) => ({
    imageId,
    similarity: cosineSimilarity(query, vec),
  })).sort(bySimilarity);
}

function bySimilarity(a: VectorSearchResult, b: VectorSearchResult): number {
  return b.similarity - a.similarity;
}
