export interface VectorSearchResult {
  imageId: number;
  /** The cosine, from −1 to 1; larger is closer. */
  similarity: number;
}

export interface ScopedSearchResult {
  /** Nearest first. */
  hits: VectorSearchResult[];
  /** How many of the wanted images have a vector. */
  compared: number;
}

export interface ImageVector {
  imageId: number;
  vec: Float32Array;
}

export interface ExportedVector {
  imageId: number;
  /** The stored bytes: little-endian float32 values. */
  embedding: Buffer;
}

/**
 * One vector for each archived image: 512 values, L2-normalised by whoever computed them. Nothing ties a
 * vector to its image row, so whoever deletes an image removes its vector in the same transaction.
 */
export interface VectorStore {
  upsert(imageId: number, vec: Float32Array): void;
  remove(imageId: number): void;
  /** The `k` nearest vectors of the whole library, nearest first; at most 4096. */
  searchTopK(vec: Float32Array, k: number): VectorSearchResult[];
  /** The `k` nearest among the given images, each with its exact dot product. */
  searchWithin(vec: Float32Array, imageIds: readonly number[], k: number): Promise<ScopedSearchResult>;
  /** Images without a vector are absent. A thousand take 10 ms or more: read long lists in slices. */
  getMany(imageIds: readonly number[]): Map<number, Float32Array>;
  /** `getMany` for any number of images, in slices by rising id, leaving the thread free for other work. */
  readSlices(imageIds: readonly number[]): AsyncIterable<Map<number, Float32Array>>;
  count(): number;
  /** Writes all of them or none. */
  bulkUpsert(items: readonly ImageVector[]): void;
  /**
   * Gives the write that leaves exactly these vectors, for the caller's transaction. It may touch only those
   * that differ, so nothing else may write vectors until it has run.
   */
  planReplacement(items: readonly ImageVector[]): Promise<() => void>;
  /** By rising id. */
  exportPage(offset: number, limit: number): ExportedVector[];
  /** Reads page by page as the caller goes on, who may pause but must see to it that no vector is written. */
  exportAll(): Iterable<ExportedVector>;
}
