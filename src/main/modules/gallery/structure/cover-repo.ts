/*
 * Lists and rewrites cover paths, which lie in `logo_path` for stores and in `sample_path` for
 * categories. Rows without a cover are left out of the list.
 */
import { dbService } from "@main/services/db";
import type { COVER_KINDS } from "@shared/constants";

export type CoverKind = keyof typeof COVER_KINDS;

export interface StoredCovers {
  stores: { id: number; logo_path: string }[];
  categories: { id: number; sample_path: string }[];
}

/** Every cover. Those of older versions are the ones with an absolute path. */
export function listLegacyCovers(): StoredCovers {
  const { connection } = dbService;
  return {
    stores: connection
      .prepare<[], StoredCovers["stores"][number]>(
        "SELECT id, logo_path FROM stores WHERE logo_path IS NOT NULL",
      )
      .all(),
    categories: connection
      .prepare<[], StoredCovers["categories"][number]>(
        "SELECT id, sample_path FROM categories WHERE sample_path IS NOT NULL",
      )
      .all(),
  };
}

/**
 * Any kind other than "store" is written to `categories`, so a further key in `COVER_KINDS` would
 * need its own branch here. An id without a row changes nothing and raises no error.
 */
export function updateCoverPath(kind: CoverKind, id: number, relPath: string): void {
  const sql =
    kind === "store"
      ? "UPDATE stores SET logo_path = ? WHERE id = ?"
      : "UPDATE categories SET sample_path = ? WHERE id = ?";
  dbService.connection.prepare(sql).run(relPath, id);
}
