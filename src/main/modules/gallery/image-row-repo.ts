/*
 * Reads image records by id, renaming the columns to the fields of `ImageRecord`. Both lookups
 * share one query.
 */
import { dbService } from "@main/services/db";
import type { ImageRecord } from "@shared/types";
import { mustExist } from "./rules";

/**
 * The row type given to `prepare` is not checked against the SQL, so a new field of the record
 * needs its column here.
 */
const IMAGE_COLUMNS = `
  id, store_id AS storeId, category_id AS categoryId, group_id AS groupId, seq, name,
  original_filename AS originalFilename, file_path AS filePath, file_hash AS fileHash, width, height, format,
  size_bytes AS sizeBytes, imported_at AS importedAt, product_id AS productId, title,
  element_desc AS elementDesc, note, extra_json AS extraJson, vector_status AS vectorStatus, unavailable`;

/**
 * An unknown id leaves the list empty, so `mustExist` is handed undefined.
 */
export function requireImage(id: number): ImageRecord {
  return mustExist(findImages([id])[0], "图片");
}

/** Each existing image once, by rising id. */
export function findImages(ids: readonly number[]): ImageRecord[] {
  return dbService.connection
    .prepare<[string], ImageRecord>(
      `SELECT ${IMAGE_COLUMNS} FROM images WHERE id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(ids));
}
