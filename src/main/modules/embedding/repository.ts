import { type DbService, dbService } from "@main/services/db";

export interface ImageToEmbed {
  id: number;
  /** Relative to the library root. */
  filePath: string;
}

/** The images that a rebuild takes up, a batch at a time: all rows of a large library at once would block. */
export class RebuildRepository {
  constructor(private readonly dbService: DbService) {}

  countImages(includePending: boolean): number {
    const count = this.dbService.connection
      .prepare<[number], number>("SELECT count(*) FROM images WHERE ? OR vector_status = 'ok'")
      .pluck()
      .get(Number(includePending));
    return count ?? 0;
  }

  listImagesAfter(imageId: number, includePending: boolean, limit: number): ImageToEmbed[] {
    return this.dbService.connection
      .prepare<[number, number, number], ImageToEmbed>(`
        SELECT id, file_path AS filePath FROM images
        WHERE id > ? AND (? OR vector_status = 'ok') ORDER BY id LIMIT ?`)
      .all(imageId, Number(includePending), limit);
  }
}

export const rebuildRepository = new RebuildRepository(dbService);
