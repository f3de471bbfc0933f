/*
 * Reads and writes the categories of a store together with their size presets. Creating and
 * updating check the code before anything is written, change the category and its size in one
 * transaction, and answer with the row as read back. Rows become objects in `mapCategory`,
 * whichever query they come from.
 */
import { dbService } from "@main/services/db";
import type { IpcArgs } from "@shared/ipc";
import { structureCodeError } from "@shared/structure-names";
import type { Category, CategoryWithCount } from "@shared/types";
import { PLACED_IMAGES } from "../placed-images";
import {
  assertCodeUnchanged,
  assertFaultless,
  givenOr,
  mustExist,
  nextCodeCandidate,
  normCode,
  normText,
  withUniqueError,
} from "../rules";
import { mapSize, type SizeRow, upsertSize } from "./size-preset-repo";

interface CategoryRow extends SizeRow {
  id: number;
  store_id: number;
  name: string;
  code: string;
  sample_path: string | null;
  remark: string | null;
  created_at: string;
  /**
   * Absent when a row is read by id, null in a listing when nothing is placed in the category;
   * `mapCategory` turns both into 0.
   */
  image_count?: number | null;
}

/**
 * The LEFT JOINs keep categories that have no size or no images. Placements are counted, not
 * distinct images, so an image with two active placements in one category counts twice.
 */
export async function listCategories(storeId: number): Promise<CategoryWithCount[]> {
  const rows = await dbService.connection.readAside<CategoryRow>(
    `SELECT c.*, placed.image_count, width, height, bleed_top, bleed_right, bleed_bottom, bleed_left,
      bleed_mode, deliver_ratio_w, deliver_ratio_h, deliver_format
    FROM categories c
    LEFT JOIN store_category_sizes size ON size.store_id = c.store_id AND size.category_id = c.id
    LEFT JOIN (
      SELECT p.category_id, count(*) AS image_count FROM ${PLACED_IMAGES}
      WHERE p.store_id = @storeId GROUP BY p.category_id
    ) placed ON placed.category_id = c.id
    WHERE c.store_id = @storeId ORDER BY c.code`,
    { storeId },
  );
  return rows.map(mapCategory);
}

export function getCategory(id: number): Category | null {
  const row = dbService.connection
    .prepare<[number], CategoryRow>("SELECT * FROM categories WHERE id = ?")
    .get(id);
  return row ? mapCategory(row) : null;
}

export function createCategory(input: IpcArgs<"categories:create">[0]): Category {
  const { storeId, name, samplePath, remark } = input;
  // A blank code counts as none and draws the next free one of this store, while " dog " becomes
  // "DOG". Both kinds then pass the same check.
  const code = normCode(input.code) ?? nextCodeCandidate(listCategoryCodes(storeId));
  assertFaultless(structureCodeError(code));
  // One transaction, so that a failure while storing the size leaves no category behind. Only the
  // INSERT is wrapped, since the message about a taken code would be wrong for an error from the
  // size.
  return dbService.transaction(() => {
    const { lastInsertRowid } = withUniqueError("该店铺下品类", "代号", () =>
      dbService.connection
        .prepare("INSERT INTO categories (store_id, name, code, sample_path, remark) VALUES (?, ?, ?, ?, ?)")
        .run(storeId, name, code, samplePath, normText(remark)),
    );
    const id = Number(lastInsertRowid);
    upsertSize(storeId, id, input);
    return requireCategory(id);
  });
}

export function updateCategory(input: IpcArgs<"categories:update">[0]): Category {
  const { id, name, code } = input;
  const stored = requireCategory(id);
  // An omitted code passes, and so does "t" for a stored "T"; null or another code throws before
  // anything is written.
  assertCodeUnchanged("品类", code, stored.code);
  // Undefined keeps the stored value and null clears it; a blank remark is cleared as well. The
  // name is different: null keeps it too.
  const samplePath = givenOr(input.samplePath, stored.samplePath);
  const remark = normText(givenOr(input.remark, stored.remark));
  dbService.transaction(() => {
    dbService.connection
      .prepare("UPDATE categories SET name = ?, sample_path = ?, remark = ? WHERE id = ?")
      .run(name ?? stored.name, samplePath, remark, id);
    upsertSize(stored.storeId, id, input);
  });
  return requireCategory(id);
}

function requireCategory(id: number): Category {
  return mustExist(getCategory(id), "品类");
}

function listCategoryCodes(storeId: number): string[] {
  return dbService.connection
    .prepare<[number], string>("SELECT code FROM categories WHERE store_id = ?")
    .pluck()
    .all(storeId);
}

function mapCategory(row: CategoryRow): CategoryWithCount {
  return {
    id: row.id,
    storeId: row.store_id,
    name: row.name,
    code: row.code,
    samplePath: row.sample_path,
    remark: row.remark,
    createdAt: row.created_at,
    imageCount: row.image_count ?? 0,
    ...mapSize(row),
  };
}
