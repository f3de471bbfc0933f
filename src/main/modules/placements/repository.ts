/*
 * Reads and writes the placements of images in stores, categories and groups. A precheck confirms
 * the target, then hands precheckReuse the vector store and two callbacks that query this
 * database, and shares a running comparison with a request that asks for the same. A reuse does
 * its work in one synchronous transaction: it filters out images that break a placement rule,
 * retires orphans in their way, draws a block of numbers and inserts the rows. It does not look at
 * similarity, so a caller that cares has to ask for the precheck first.
 */
import { yieldToEventLoop } from "@main/lib/time-slice";
import { type DbService, dbService } from "@main/services/db";
import { getLibraryGeneration } from "@main/services/library-generation";
import { namingService } from "@main/services/naming";
import { seqService } from "@main/services/seq";
import { SqliteVecStore } from "@main/services/vector";
import { AppError } from "@shared/errors";
import type { NamedPlacement, ReusePrecheckResult, ReuseResult } from "@shared/types";
import { type PlacedImage, precheckReuse, type TargetNeighbours } from "./precheck";
import { findPlacementConflict, type PlacementScopeRef, type ReuseTarget } from "./rules";

export interface PlacementTarget extends ReuseTarget {
  groupId: number;
}

interface TargetCodes {
  storeCode: string;
  categoryCode: string;
  groupCode: string | null;
}

/**
 * One placement, not one image: id is the placement's and serves as the page cursor, so an image
 * with several placements in the category can come up more than once.
 */
interface NeighbourRow {
  id: number;
  imageId: number;
  storeId: number;
}

/** Rows per query where a whole store is read; the thread is free between two pages. */
const PAGE_SIZE = 2000;

export class PlacementRepository {
  /**
   * The comparison started last, while it runs. Its basis says which requests may join it.
   */
  private checkUnderWay: { basis: string; result: Promise<ReusePrecheckResult> } | null = null;

  constructor(private readonly dbService: DbService) {}

  /** The active placements: the home first, then the reuses by age. */
  listByImage(imageId: number): NamedPlacement[] {
    // Sorting by origin puts 'import' before 'reuse' alphabetically, which is what brings the home
    // to the front. The left joins keep a placement whose store, category or group row is gone and
    // give it an empty name.
    return this.dbService.connection
      .prepare<[number], NamedPlacement>(`
        SELECT p.id, p.image_id AS imageId, p.image_name AS imageName, p.store_id AS storeId,
          p.category_id AS categoryId, p.group_id AS groupId, p.seq, p.code, p.origin,
          p.created_at AS createdAt, coalesce(s.name, '') AS storeName,
          coalesce(c.name, '') AS categoryName, coalesce(g.name, '') AS groupName
        FROM placements p
        LEFT JOIN stores s ON s.id = p.store_id
        LEFT JOIN categories c ON c.id = p.category_id
        LEFT JOIN groups g ON g.id = p.group_id
        WHERE p.image_id = ? AND p.status = 'active'
        ORDER BY p.origin, p.created_at, p.id`)
      .all(imageId);
  }

  /** Judges for each image whether it may be placed in the target. Other requests run meanwhile. */
  async precheck(imageIds: number[], target: PlacementTarget): Promise<ReusePrecheckResult> {
    // Comes before the shared comparison, because the group is not part of the basis: a wrong
    // group is refused here even when a fitting check is already running.
    if (imageIds.length > 0) this.resolveTarget(target);
    const { storeId, categoryId } = target;
    // A seller who tries another group of the category waits for the same comparison.
    const basis = JSON.stringify([getLibraryGeneration(), storeId, categoryId, imageIds]);
    // The basis includes the library generation, so a check begun under another generation is not
    // joined. The order of the ids counts too: [1,2] and [2,1] are two comparisons.
    if (this.checkUnderWay?.basis === basis) return this.checkUnderWay.result;

    const result = precheckReuse(imageIds, target, {
      vectors: new SqliteVecStore(this.dbService),
      findImage: (imageId) => this.findPlacedImage(imageId),
      listNeighbours: () => this.listNeighbours(target),
    });
    const check = { basis, result };
    this.checkUnderWay = check;
    return result.finally(() => {
      // A request with another basis may have replaced the entry meanwhile. Clearing it without
      // this test would stop later requests from joining that newer check.
      if (this.checkUnderWay === check) this.checkUnderWay = null;
    });
  }

  /** Gives the images item codes in the target. Similarity is the precheck's matter, and the user's. */
  reuse(imageIds: number[], target: PlacementTarget): ReuseResult {
    if (imageIds.length === 0) return { created: 0, skipped: 0, codes: [] };
    const targetCodes = this.resolveTarget(target);

    // The conflict check, the retired orphans, the counter and the new rows succeed or fail
    // together, so a failed insert uses up no number.
    const codes = this.dbService.transaction(() => {
      // An id given twice passes twice, since nothing is inserted until the whole list is
      // filtered.
      const images = imageIds.flatMap((imageId) => {
        const image = this.findPlacedImage(imageId);
        return image && !findPlacementConflict(image.placements, target) ? [image] : [];
      });
      // Leaves before numbers are allocated, so a request in which everything is skipped does not
      // move the counter.
      if (images.length === 0) return [];
      this.retireOrphansUnderIdsOf(images, target.storeId);
      return this.insertReuses(images, target, targetCodes);
    });
    // Missing images and those in conflict both count as skipped: for [2, 11, 99, 1] with two
    // codes given, 4 - 2 = 2.
    return { created: codes.length, skipped: imageIds.length - codes.length, codes };
  }

  /**
   * Looks up the category within the store, and the group within both, so ids that exist but do
   * not belong together are refused. The codes found on the way are what the item codes are built
   * from.
   */
  private resolveTarget({ storeId, categoryId, groupId }: PlacementTarget): TargetCodes {
    const { connection } = this.dbService;
    const store = connection
      .prepare<[number], { code: string }>("SELECT code FROM stores WHERE id = ?")
      .get(storeId);
    if (!store) throw new AppError("E_DB_NOT_FOUND", "目标店铺不存在");

    const category = connection
      .prepare<[number, number], { code: string }>(
        "SELECT code FROM categories WHERE id = ? AND store_id = ?",
      )
      .get(categoryId, storeId);
    if (!category) throw new AppError("E_DB_NOT_FOUND", "目标品类不存在或不属于该店铺");

    const group = connection
      .prepare<[number, number, number], { code: string | null }>(
        "SELECT code FROM groups WHERE id = ? AND store_id = ? AND category_id = ?",
      )
      .get(groupId, storeId, categoryId);
    if (!group) throw new AppError("E_DB_NOT_FOUND", "目标分组不存在或不属于该店铺×品类");

    return { storeCode: store.code, categoryCode: category.code, groupCode: group.code };
  }

  private findPlacedImage(imageId: number): PlacedImage | undefined {
    const { connection } = this.dbService;
    const image = connection
      .prepare<[number], Omit<PlacedImage, "placements">>(
        "SELECT id, name, vector_status AS vectorStatus FROM images WHERE id = ?",
      )
      .get(imageId);
    if (!image) return undefined;

    const placements = connection
      .prepare<[number], PlacementScopeRef>(`
        SELECT store_id AS storeId, category_id AS categoryId FROM placements
        WHERE image_id = ? AND status = 'active'`)
      .all(imageId);
    return { ...image, placements };
  }

  /**
   * Pages by the last id seen instead of by an offset, so rows that change while the thread is
   * free cannot shift the following page.
   */
  private async listNeighbours({ storeId, categoryId }: ReuseTarget): Promise<TargetNeighbours> {
    const readPage = this.dbService.connection.prepare<number[], NeighbourRow>(`
      SELECT p.id, p.image_id AS imageId, p.store_id AS storeId
      FROM placements p JOIN images i ON i.id = p.image_id
      WHERE p.id > ? AND p.status = 'active' AND (p.store_id = ? OR p.category_id = ?)
      ORDER BY p.id LIMIT ?`);
    const inStore: number[] = [];
    const inCategoryElsewhere: number[] = [];

    let lastId: number | undefined = 0;
    while (lastId !== undefined) {
      const page = readPage.all(lastId, storeId, categoryId, PAGE_SIZE);
      // The store is tested first, so a placement that matches both store and category counts as
      // in the store, where a close hit can block.
      for (const row of page) (row.storeId === storeId ? inStore : inCategoryElsewhere).push(row.imageId);
      // A page that is not full has no entry at this index, which ends the loop. 2100 matches take
      // two pages; exactly 2000 take a second, empty one.
      lastId = page.at(PAGE_SIZE - 1)?.id;
      await yieldToEventLoop();
    }
    return { inStore, inCategoryElsewhere };
  }

  /**
   * Older versions gave a deleted image's id to a later one. Its orphan would count as the later image's one
   * placement in the store. The counter stands above the orphan's number, so its code is not drawn again.
   */
  private retireOrphansUnderIdsOf(images: PlacedImage[], storeId: number): void {
    // The plus sign keeps SQLite from walking all placements of the store.
    this.dbService.connection
      .prepare(`
        UPDATE placements SET status = 'retired', image_id = 0
        WHERE image_id IN (SELECT value FROM json_each(?)) AND +store_id = ? AND status = 'orphan'`)
      .run(JSON.stringify(images.map(({ id }) => id)), storeId);
  }

  private insertReuses(images: PlacedImage[], target: PlacementTarget, targetCodes: TargetCodes): string[] {
    const { connection } = this.dbService;
    const { storeId, categoryId, groupId } = target;
    const group = { id: groupId, code: targetCodes.groupCode };
    // Draws one number per image in a single step. With the counter at 7 and two images, firstSeq
    // is 8 and the rows get 8 and 9.
    const firstSeq = seqService.allocateForGroup(connection, storeId, categoryId, group, images.length);
    const insert = connection.prepare(`
      INSERT INTO placements (image_id, image_name, store_id, category_id, group_id, seq, code, origin)
      VALUES (?, ?, ?, ?, ?, ?, ?, 'reuse')`);

    return images.map((image, index) => {
      const seq = firstSeq + index;
      const code = namingService.build({ ...targetCodes, seq });
      insert.run(image.id, image.name, storeId, categoryId, groupId, seq, code);
      return code;
    });
  }
}

export const placementRepository = new PlacementRepository(dbService);
