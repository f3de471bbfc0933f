import { dbService } from "@main/services/db";
import type { ImageChangeLog, ImageChangeSource } from "@shared/types";

/** Belongs in the transaction of the change itself. */
export function logChange(imageId: number, summary: string, source: ImageChangeSource): void {
  dbService.connection
    .prepare("INSERT INTO image_change_logs (image_id, summary, source) VALUES (?, ?, ?)")
    .run(imageId, summary, source);
}

export function listNewestChanges(imageId: number): ImageChangeLog[] {
  return dbService.connection
    .prepare<[number], ImageChangeLog>(`
      SELECT id, summary, source, created_at AS createdAt FROM image_change_logs
      WHERE image_id = ? ORDER BY created_at DESC, id DESC LIMIT 100`)
    .all(imageId);
}
