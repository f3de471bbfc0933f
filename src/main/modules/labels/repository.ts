// What the AI labeller reads and writes. Labels and the user's own links belong to `galleryRepository`.

import { yieldToEventLoop } from "@main/lib/time-slice";
import { type DbService, dbService } from "@main/services/db";
import type { Label } from "@shared/types";

export type AiEnabledLabel = Omit<Label, "aiEnabled">;

export type ExampleTable = "image_labels" | "label_negative_examples";

export interface LabelImagePair {
  imageId: number;
  labelId: number;
}

export interface AiLink {
  imageId: number;
  label: AiEnabledLabel;
  confidence: number;
}

const ROWS_PER_PAGE = 10_000;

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

  /** What the labels are taught by. Of the links only the manual ones: the labeller never learns from itself. */
  listPairsByLabels(table: ExampleTable, labelIds: readonly number[]): Promise<LabelImagePair[]> {
    // The plus sign keeps SQLite off the index by label, which would visit every AI link for each page.
    const page = this.dbService.connection.prepare<[number, number, string], LabelImagePair>(`
      SELECT image_id AS imageId, label_id AS labelId FROM ${table}
      WHERE rowid BETWEEN ? AND ? ${table === "image_labels" ? "AND source = 'manual'" : ""}
        AND +label_id IN (SELECT value FROM json_each(?))`);
    return this.readInPages(table, (first, last) => page.all(first, last, JSON.stringify(labelIds)));
  }

  listVectorOkImageIds(): Promise<number[]> {
    const page = this.dbService.connection.prepare<[number, number], number>(
      "SELECT id FROM images WHERE id BETWEEN ? AND ? AND vector_status = 'ok'",
    );
    return this.readInPages("images", (first, last) => page.pluck().all(first, last));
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

  /** Goes through a table by row id. Read at once, a large library's would hold the main thread too long. */
  private async readInPages<Row>(
    table: ExampleTable | "images",
    readPage: (firstRowId: number, lastRowId: number) => Row[],
  ): Promise<Row[]> {
    const end = this.dbService.connection
      .prepare<[], number>(`SELECT max(rowid) FROM ${table}`)
      .pluck()
      .get();
    const rows: Row[] = [];
    for (let first = 1; first <= (end ?? 0); first += ROWS_PER_PAGE) {
      await yieldToEventLoop();
      rows.push(...readPage(first, first + ROWS_PER_PAGE - 1));
    }
    return rows;
  }
}

export const labelsRepository = new LabelsRepository(dbService);
