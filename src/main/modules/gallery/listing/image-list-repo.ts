import { forEachInSlices } from "@main/lib/time-slice";
import { dbService } from "@main/services/db";
import { joinStoredPath } from "@main/services/library";
import type { LabelCountsQuery } from "@shared/ipc";
import type { ImageListItem, ImageRecord, LabelCount, ListImagesQuery, Page } from "@shared/types";
import { localRoot, thumbCtx, thumbPathFor } from "../image-paths";
import { linksTable } from "../labels/label-link-repo";
import { type Scope, scopeCondition } from "../placed-images";
import { buildListImageClause, type ImageQuery, orderOf } from "./image-filter";

export type ImageBasic = Pick<ImageRecord, "id" | "filePath" | "vectorStatus" | "unavailable">;

type ListItemRow = Omit<ImageListItem, "thumbPath"> & { storeId: number; categoryId: number };

/**
 * No index serves the sort orders, so every page has to visit all matching rows. Taking the total and the
 * page from one sorted list of ids visits them once, and the last page costs no more than the first.
 */
export async function listImages(query: ListImagesQuery): Promise<Page<ImageListItem>> {
  const ids = await listImageIds(query);
  const start = Math.max(0, query.offset);
  const pageIds = ids.slice(start, query.limit < 0 ? undefined : start + query.limit);
  return { items: listGridItems(pageIds, query), total: ids.length };
}

export async function listImageIds(query: ImageQuery): Promise<number[]> {
  const { sql, params } = buildListImageClause(query);
  return dbService.connection.readAside(`SELECT i.id ${sql} ${orderOf(query)}`, params, "value");
}

/** The matching images whose vector is up to date, by rising id: the vector search is quickest in that order. */
export async function listEmbeddedIds(query: ImageQuery): Promise<number[]> {
  const { sql, params } = buildListImageClause(query);
  const select = `SELECT i.id ${sql} AND i.vector_status = 'ok' ORDER BY i.id`;
  return dbService.connection.readAside(select, params, "value");
}

/** The grid entries of the images in the given order, each seen through its placement in the scope. */
export function listGridItems(ids: readonly number[], scope: Scope): ImageListItem[] {
  const rows = dbService.connection
    .prepare<Scope & { ids: string }, ListItemRow>(`
      SELECT i.id, i.name, i.original_filename AS originalFilename, i.seq, i.imported_at AS importedAt,
        i.file_hash AS fileHash, i.width, i.height, i.format, i.vector_status AS vectorStatus, i.unavailable,
        i.store_id AS storeId, i.category_id AS categoryId,
        coalesce(p.origin, 'import') AS origin, coalesce(p.code, i.name) AS displayCode,
        iif(p.origin = 'reuse', p.created_at, NULL) AS placementCreatedAt
      FROM json_each(@ids) wanted
      CROSS JOIN images i ON i.id = wanted.value
      LEFT JOIN placements p INDEXED BY idx_placements_image
        ON p.image_id = i.id AND p.status = 'active' AND ${scopeCondition(scope) ?? "p.origin = 'import'"}
      ORDER BY wanted.key`)
    .all({ ...scope, ids: JSON.stringify(ids) });

  const ctx = thumbCtx();
  return rows.map(({ storeId, categoryId, ...item }) => ({
    ...item,
    thumbPath: thumbPathFor({ storeId, categoryId, name: item.name }, ctx),
  }));
}

/** A label that no matching image carries is absent. */
export async function listLabelCounts(query: LabelCountsQuery): Promise<LabelCount[]> {
  const { sql, params } = buildListImageClause(query);
  return dbService.connection.readAside(
    `SELECT link.label_id AS labelId, count(*) AS count
    FROM (SELECT i.id ${sql}) listed CROSS JOIN ${linksTable()} link ON link.image_id = listed.id
    GROUP BY link.label_id`,
    params,
  );
}

export async function listAbsolutePaths(
  ids: readonly number[],
): Promise<{ id: number; path: string | null }[]> {
  const paths = await dbService.connection.readAside<string | null>(
    `SELECT i.file_path FROM json_each(@ids) wanted
    LEFT JOIN images i ON i.id = wanted.value ORDER BY wanted.key`,
    { ids: JSON.stringify(ids) },
    "value",
  );
  const root = localRoot();
  const images: { id: number; path: string | null }[] = [];
  await forEachInSlices(ids, (id, index) => {
    const path = paths[index] ?? null;
    images.push({ id, path: root && path ? joinStoredPath(root, path) : path });
  });
  return images;
}

/** By rising id, and read as the caller goes on: all rows of a large library at once would block. */
export function listAllImagesBasic(): Iterable<ImageBasic> {
  return dbService.connection.readInPages(`
    SELECT id, file_path AS filePath, vector_status AS vectorStatus, unavailable FROM images
    WHERE id > ? ORDER BY id LIMIT ?`);
}
