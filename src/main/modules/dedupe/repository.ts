import { type DbService, dbService } from "@main/services/db";

export interface GalleryTarget {
  storeId: number;
  categoryId: number;
}

/** Store and category are those under which the image was imported. */
export interface GalleryCandidateRow {
  id: number;
  name: string;
  storeId: number;
  categoryId: number;
  storeCode: string;
  categoryCode: string;
  storeName: string;
  categoryName: string;
  /** Through its home placement or a reuse. */
  isInTargetStore: 0 | 1;
}

/** Limits the images that one statement looks at, however few of them are candidates. */
const IDS_PER_READ = 1000;

class DedupeRepository {
  constructor(private readonly dbService: DbService) {}

  /**
   * The images that are placed in the target store, or in the target category of any store. They come by
   * rising id, and are read as the caller goes on: all of a large store at once would block.
   */
  *listGalleryCandidates({ storeId, categoryId }: GalleryTarget): Iterable<GalleryCandidateRow[]> {
    const { connection } = this.dbService;
    const categoryIds = JSON.stringify(this.listNamesakeIds(categoryId));
    const lastId = connection.prepare<[], number | null>("SELECT max(id) FROM images").pluck().get() ?? 0;
    const select = connection.prepare<object, GalleryCandidateRow>(`
      SELECT i.id, i.name, i.store_id AS storeId, i.category_id AS categoryId,
        s.code AS storeCode, c.code AS categoryCode, s.name AS storeName, c.name AS categoryName,
        EXISTS (
          SELECT 1 FROM placements p INDEXED BY idx_placements_image
          WHERE p.image_id = i.id AND p.status = 'active' AND p.store_id = @storeId) AS isInTargetStore
      FROM images i
      CROSS JOIN stores s ON s.id = i.store_id
      CROSS JOIN categories c ON c.id = i.category_id
      WHERE i.id > @after AND i.id <= @upTo AND EXISTS (
        SELECT 1 FROM placements p INDEXED BY idx_placements_image
        WHERE p.image_id = i.id AND p.status = 'active'
          AND (p.store_id = @storeId OR p.category_id IN (SELECT value FROM json_each(@categoryIds))))
      ORDER BY i.id`);
    for (let after = 0; after < lastId; after += IDS_PER_READ) {
      yield select.all({ after, upTo: after + IDS_PER_READ, storeId, categoryIds });
    }
  }

  /** The archived images with these bytes: their ids by SHA-256. */
  findByHash(hashes: readonly string[]): Map<string, number> {
    const rows = this.dbService.connection
      .prepare<[string], { id: number; hash: string }>(
        "SELECT id, file_hash AS hash FROM images WHERE file_hash IN (SELECT value FROM json_each(?))",
      )
      .all(JSON.stringify(hashes));
    return new Map(rows.map(({ id, hash }) => [hash, id]));
  }

  /** The stores of each image's active placements. */
  listPlacementStoreIds(imageIds: readonly number[]): Map<number, number[]> {
    if (imageIds.length === 0) return new Map();
    const rows = this.dbService.connection
      .prepare<[string], { imageId: number; storeIds: string }>(`
        SELECT image_id AS imageId, json_group_array(store_id) AS storeIds FROM placements
        WHERE status = 'active' AND image_id IN (SELECT value FROM json_each(?)) GROUP BY image_id`)
      .all(JSON.stringify(imageIds));
    return new Map(rows.map(({ imageId, storeIds }) => [imageId, JSON.parse(storeIds)]));
  }

  /** Each store has categories of its own, so another store's "same" one is known only by its name. */
  private listNamesakeIds(categoryId: number): number[] {
    const categories = this.dbService.connection
      .prepare<[], { id: number; name: string }>("SELECT id, name FROM categories")
      .all();
    // SQLite's trim would leave the full-width blank that a Chinese input method types.
    const chosenName = categories.find(({ id }) => id === categoryId)?.name.trim();
    return categories.filter(({ name }) => name.trim() === chosenName).map(({ id }) => id);
  }
}

export const dedupeRepository = new DedupeRepository(dbService);
