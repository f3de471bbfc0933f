// What the AI labeller reads and writes. Labels and the user's own links belong to `galleryRepository`.

import { type DbService, dbService } from "@main/services/db";
import type { Label } from "@shared/types";

export type AiEnabledLabel = Omit<Label, "aiEnabled">;

export interface LabelImagePair {
  imageId: number;
  labelId: number;
}

export interface AiLink {
  imageId: number;
  label: AiEnabledLabel;
  confidence: number;
}

export class LabelsRepository {
  constructor(private readonly dbService: DbService) {}

  /** Unlike the gallery's `listLabels` it counts no links, which takes long in a large library. */
  listAiEnabledLabels(): AiEnabledLabel[] {
    return this.dbService.connection
      .prepare<[], AiEnabledLabel>(`
        SELECT id, name, color, text_prompt AS textPrompt, created_at AS createdAt FROM labels
        WHERE ai_enabled = 1 ORDER BY name`)
      .all();
  }

  /** The labeller never learns from its own links. */
  listExampleImageIds(labelId: number): number[] {
    return this.dbService.connection
      .prepare<[number], number>("SELECT image_id FROM image_labels WHERE label_id = ? AND source = 'manual'")
      .pluck()
      .all(labelId);
  }

  listNegativeImageIds(labelId: number): number[] {
    return this.dbService.connection
      .prepare<[number], number>("SELECT image_id FROM label_negative_examples WHERE label_id = ?")
      .pluck()
      .all(labelId);
  }

  listVectorOkImageIds(): number[] {
    return this.dbService.connection
      .prepare<[], number>("SELECT id FROM images WHERE vector_status = 'ok'")
      .pluck()
      .all();
  }

  listExistingPairs(imageIds: readonly number[]): LabelImagePair[] {
    return this.dbService.connection
      .prepare<[string], LabelImagePair>(`
        SELECT image_id AS imageId, label_id AS labelId FROM image_labels
        WHERE image_id IN (SELECT value FROM json_each(?))`)
      .all(JSON.stringify(imageIds));
  }

  listNegativePairs(imageIds: readonly number[]): LabelImagePair[] {
    return this.dbService.connection
      .prepare<[string], LabelImagePair>(`
        SELECT image_id AS imageId, label_id AS labelId FROM label_negative_examples
        WHERE image_id IN (SELECT value FROM json_each(?))`)
      .all(JSON.stringify(imageIds));
  }

  /**
   * Answers how many links were written. The user goes on working while they are chosen, so a link is
   * dropped when its image or label is gone by now, or when the pair has been linked or rejected.
   */
  insertAiLabels(links: readonly AiLink[]): number {
    // SQLite gives the id of a deleted label to the next new one; the time of creation tells them apart.
    const insert = this.dbService.connection.prepare(`
      INSERT INTO image_labels (image_id, label_id, source, confidence)
      SELECT i.id, l.id, 'ai', @confidence FROM images i, labels l
      WHERE i.id = @imageId AND l.id = @labelId AND l.created_at = @createdAt
        AND NOT EXISTS (SELECT 1 FROM label_negative_examples WHERE image_id = i.id AND label_id = l.id)
      ON CONFLICT DO NOTHING`);
    return this.dbService.transaction(() => {
      let written = 0;
      for (const { imageId, label, confidence } of links) {
        written += insert.run({ imageId, labelId: label.id, createdAt: label.createdAt, confidence }).changes;
      }
      return written;
    });
  }

  /** Forgets the negative examples too, and answers the number of links removed. */
  clearAiLabels(): number {
    const { connection } = this.dbService;
    return this.dbService.transaction(() => {
      connection.prepare("DELETE FROM label_negative_examples").run();
      return connection.prepare("DELETE FROM image_labels WHERE source = 'ai'").run().changes;
    });
  }
}

export const labelsRepository = new LabelsRepository(dbService);
