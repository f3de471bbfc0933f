import { dbService } from "@main/services/db";
import { type Scope, scopeCondition } from "../placed-images";

interface ExportEntry {
  exportName: string;
  /** Null when no image has the name. */
  filePath: string | null;
}

/** A reused image leaves under the item code that it has in the scope. Ids without an image are dropped. */
export function listEntriesByIds(ids: readonly number[], scope: Scope): ExportEntry[] {
  return dbService.connection
    .prepare<Scope & { ids: string }, ExportEntry>(`
      SELECT coalesce(p.code, i.name) AS exportName, i.file_path AS filePath
      FROM json_each(@ids) wanted
      CROSS JOIN images i ON i.id = wanted.value
      LEFT JOIN placements p INDEXED BY idx_placements_image
        ON p.image_id = i.id AND p.status = 'active' AND ${scopeCondition(scope) ?? "false"}
      ORDER BY wanted.key`)
    .all({ ...scope, ids: JSON.stringify(ids) });
}

export function listEntriesByNames(names: readonly string[]): ExportEntry[] {
  return dbService.connection
    .prepare<[string], ExportEntry>(`
      SELECT wanted.value AS exportName, i.file_path AS filePath
      FROM json_each(?) wanted LEFT JOIN images i ON i.name = wanted.value ORDER BY wanted.key`)
    .all(JSON.stringify(names));
}
