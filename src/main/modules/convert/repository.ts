/*
 * Stores clip templates in the database and reads them back by scope or id. Rows that are read
 * pass through inPresentLibrary, which moves their file paths under the library's present root;
 * the stored rows are left unchanged.
 */
import { join } from "node:path";
import { shownRoot } from "@main/modules/gallery";
import { dbService } from "@main/services/db";
import { splitLibraryPath } from "@main/services/library";
import { CLIP_TEMPLATE_DIR_NAME } from "@shared/constants";
import type { ClipTemplate } from "@shared/types";

/**
 * The aliases turn the columns into the fields of ClipTemplate, for the reads and for the row an
 * insert returns.
 */
const COLUMNS = `
  id, store_id AS storeId, category_id AS categoryId, name, file_path AS filePath, mask_path AS maskPath,
  overlay_path AS overlayPath, width, height, created_at AS createdAt`;

class ClipTemplateRepository {
  /** Newest first. */
  listByScope(storeId: number, categoryId: number): ClipTemplate[] {
    // The id settles the order of templates created at the same time.
    return dbService.connection
      .prepare<[number, number], ClipTemplate>(`
        SELECT ${COLUMNS} FROM clip_templates WHERE store_id = ? AND category_id = ?
        ORDER BY created_at DESC, id DESC`)
      .all(storeId, categoryId)
      .map(inPresentLibrary);
  }

  get(id: number): ClipTemplate | null {
    const template = dbService.connection
      .prepare<[number], ClipTemplate>(`SELECT ${COLUMNS} FROM clip_templates WHERE id = ?`)
      .get(id);
    return template ? inPresentLibrary(template) : null;
  }

  insert(template: Omit<ClipTemplate, "id" | "createdAt">): ClipTemplate {
    // The database supplies the id and the creation time, and RETURNING brings them back without a
    // second query. The paths come back just as they were given.
    return dbService.connection
      .prepare(`
        INSERT INTO clip_templates (store_id, category_id, name, file_path, mask_path, overlay_path, width, height)
        VALUES (@storeId, @categoryId, @name, @filePath, @maskPath, @overlayPath, @width, @height)
        RETURNING ${COLUMNS}`)
      .get(template) as ClipTemplate;
  }

  delete(id: number): void {
    // Removes the row and no files. An unknown id changes nothing.
    dbService.connection.prepare("DELETE FROM clip_templates WHERE id = ?").run(id);
  }
}

/** The rows hold absolute paths of the day of the upload. The library may lie elsewhere by now. */
function inPresentLibrary(template: ClipTemplate): ClipTemplate {
  const root = shownRoot();
  // Without a root there is nothing to move the paths to.
  if (!root) return template;
  const pathOf = (storedPath: string) => {
    const segments = splitLibraryPath(storedPath);
    // The last match counts, since a folder further up may bear the same name. What follows it is
    // kept: with the root /new, /old/DIR/7/a.svg becomes /new/DIR/7/a.svg, where DIR is that name.
    // A path without it stays as stored.
    const start = segments.lastIndexOf(CLIP_TEMPLATE_DIR_NAME);
    return start < 0 ? storedPath : join(root, ...segments.slice(start));
  };
  return {
    ...template,
    filePath: pathOf(template.filePath),
    maskPath: pathOf(template.maskPath),
    overlayPath: pathOf(template.overlayPath),
  };
}

export const clipTemplateRepository = new ClipTemplateRepository();
