import { dbService } from "@main/services/db";
import { AppError } from "@shared/errors";
import type { ArchiveLevel } from "@shared/types";
import { LEVEL_COLUMNS, PLACED_IMAGES } from "../placed-images";
import { keepCountsOf } from "./code-count-repo";

const LEVELS = {
  store: { noun: "店铺", table: "stores", below: ["category", "group"] },
  category: { noun: "品类", table: "categories", below: ["group"] },
  group: { noun: "分组", table: "groups", below: [] },
} as const;

export function deleteStore(id: number): void {
  deleteEntity("store", id);
}

export function deleteCategory(id: number): void {
  deleteEntity("category", id);
}

export function deleteGroup(id: number): void {
  deleteEntity("group", id);
}

function deleteEntity(level: ArchiveLevel, id: number): void {
  const { noun, table } = LEVELS[level];
  const count = countPlacedImages(level, id);
  if (count > 0) throw new AppError("E_DB_HAS_IMAGES", `${noun}下仍有 ${count} 张图片（含复用），禁止删除`);

  dbService.transaction(() => {
    keepCountsOf(level, id);
    deleteDanglingPlacements(level, id);
    deleteEntityPromptsOf(level, id);
    dbService.connection.prepare(`DELETE FROM ${table} WHERE id = ?`).run(id);
  });
}

function countPlacedImages(level: ArchiveLevel, id: number): number {
  const count = dbService.connection
    .prepare<[number], number>(`SELECT count(*) FROM ${PLACED_IMAGES} WHERE p.${LEVEL_COLUMNS[level]} = ?`)
    .pluck()
    .get(id);
  return count ?? 0;
}

/** Placements outlive their images and have no cascade, so they would block the deletion. */
function deleteDanglingPlacements(level: ArchiveLevel, id: number): void {
  dbService.connection
    .prepare(`
      DELETE FROM placements WHERE ${LEVEL_COLUMNS[level]} = ?
        AND (status <> 'active' OR image_id NOT IN (SELECT id FROM images))`)
    .run(id);
}

/** No foreign key ties a prompt to its host, and the next entity to get the same id would inherit it. */
function deleteEntityPromptsOf(level: ArchiveLevel, id: number): void {
  const { connection } = dbService;
  connection.prepare("DELETE FROM entity_prompts WHERE entity_type = ? AND entity_id = ?").run(level, id);
  for (const lower of LEVELS[level].below) {
    connection
      .prepare(`
        DELETE FROM entity_prompts WHERE entity_type = ?
          AND entity_id IN (SELECT id FROM ${LEVELS[lower].table} WHERE ${LEVEL_COLUMNS[level]} = ?)`)
      .run(lower, id);
  }
}
