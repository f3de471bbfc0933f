import { dbService } from "@main/services/db";
import type { Scope } from "./placed-images";

export interface ExportEntry {
  exportName: string;
  /** Null when no image has the name. */
  filePath: string | null;
}

/** A reused image leaves under the item code that it has in the scope. Ids without an image are dropped. */
export function listEntriesByIds(ids: readonly number[], scope?: Scope): ExportEntry[] {
  return dbService.connection
    .prepare<unknown[], ExportEntry>(`
      SELECT coalesce(p.code, i.name) AS exportName, i.file_path AS filePath
      FROM json_each(?) wanted
      CROSS JOIN images i ON i.id = wanted.value
      LEFT JOIN placements p INDEXED BY idx_placements_image
        ON p.image_id = i.id AND p.status = 'active' AND (p.store_id, p.category_id, p.group_id) = (?, ?, ?)
      ORDER BY wanted.key`)
    .all(JSON.stringify(ids), scope?.storeId, scope?.categoryId, scope?.groupId);
}

export function listEntriesByNames(names: readonly string[]): ExportEntry[] {
  return dbService.connection
    .prepare<[string], ExportEntry>(`
      SELECT wanted.value AS exportName, i.file_path AS filePath
      FROM json_each(?) wanted LEFT JOIN images i ON i.name = wanted.value ORDER BY wanted.key`)
    .all(JSON.stringify(names));
}
