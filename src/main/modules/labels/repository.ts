// What the AI labeller reads and writes. Labels and the user's own links belong to `galleryRepository`.

import { TimeSlice } from "@main/lib/time-slice";
import { type DbService, dbService } from "@main/services/db";
import type { VectorSpace } from "@main/services/embedding";
import { fromBlob, toBlob } from "@main/services/vector";
import type { Label } from "@shared/types";

export type AiEnabledLabel = Omit<Label, "aiEnabled">;

export type ExampleTable = "image_labels" | "label_negative_examples";

interface LabelImagePair {
  imageId: number;
  labelId: number;
}

export interface AiLink {
  imageId: number;
  label: AiEnabledLabel;
  confidence: number;
}

const ROWS_PER_PAGE = 2000;

class LabelsRepository {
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
  async listPairsByLabels(table: ExampleTable, labelIds: readonly number[]): Promise<LabelImagePair[]> {
    // The plus sign keeps SQLite off the index by label, which would visit every AI link for each page.
    const select = this.dbService.connection.prepare<[number, number, string], LabelImagePair>(`
      SELECT image_id AS imageId, label_id AS labelId FROM ${table}
      WHERE rowid BETWEEN ? AND ? ${table === "image_labels" ? "AND source = 'manual'" : ""}
        AND +label_id IN (SELECT value FROM json_each(?))`);
    const wanted = JSON.stringify(labelIds);
    return (await this.mapPages(table, (first, last) => select.all(first, last, wanted))).flat();
  }

  async listVectorOkImageIds(): Promise<number[]> {
    const select = this.dbService.connection
      .prepare<[number, number], number>(
        "SELECT id FROM images WHERE id BETWEEN ? AND ? AND vector_status = 'ok'",
      )
      .pluck();
    return (await this.mapPages("images", (first, last) => select.all(first, last))).flat();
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
    const insert = this.dbService.connection.prepare(`
      INSERT INTO image_labels (image_id, label_id, source, confidence)
      SELECT i.id, l.id, 'ai', @confidence FROM images i, labels l
      WHERE i.id = @imageId AND l.id = @labelId
        AND NOT EXISTS (SELECT 1 FROM label_negative_examples WHERE image_id = i.id AND label_id = l.id)
      ON CONFLICT DO NOTHING`);
    return this.dbService.transaction(() => {
      let written = 0;
      for (const { imageId, label, confidence } of links) {
        written += insert.run({ imageId, labelId: label.id, confidence }).changes;
      }
      return written;
    });
  }

  /**
   * Answers the number of links removed. One transaction would hold the main thread for seconds, so each
   * page is its own. The negative examples go last: a clearing that breaks off has lost nothing of the user's.
   */
  async clearAiLabels(): Promise<number> {
    const { connection } = this.dbService;
    const remove = connection.prepare(
      "DELETE FROM image_labels WHERE rowid BETWEEN ? AND ? AND source = 'ai'",
    );
    const counts = await this.mapPages("image_labels", (first, last) => remove.run(first, last).changes);
    connection.prepare("DELETE FROM label_negative_examples").run();
    return counts.reduce((sum, count) => sum + count, 0);
  }

  findTextVector(description: string, space: VectorSpace): Float32Array | null {
    const blob = this.dbService.connection
      .prepare<[string, string], Buffer>(
        "SELECT vector FROM text_vectors WHERE description = ? AND model = ?",
      )
      .pluck()
      .get(description, JSON.stringify(space));
    return blob ? fromBlob(blob) : null;
  }

  keepTextVector(description: string, space: VectorSpace, vector: Float32Array): void {
    this.dbService.connection
      .prepare("INSERT OR REPLACE INTO text_vectors (description, model, vector) VALUES (?, ?, ?)")
      .run(description, JSON.stringify(space), toBlob(vector));
  }

  /** Goes through a table by ranges of row ids, taking turns with other requests. */
  private async mapPages<Result>(
    table: ExampleTable | "images",
    visit: (firstRowId: number, lastRowId: number) => Result,
  ): Promise<Result[]> {
    const end = this.dbService.connection
      .prepare<[], number | null>(`SELECT max(rowid) FROM ${table}`)
      .pluck()
      .get();
    const time = new TimeSlice();
    const results: Result[] = [];
    for (let first = 1; first <= (end ?? 0); first += ROWS_PER_PAGE) {
      results.push(visit(first, first + ROWS_PER_PAGE - 1));
      await time.yieldIfSpent();
    }
    return results;
  }
}

export const labelsRepository = new LabelsRepository(dbService);
