// The links between images and labels, and the negative examples: AI labels that the user has taken off.

import { holdsHostCopy } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import type { ImageLabel, LabelSource } from "@shared/types";

const AMONG_PAIRS = `image_id IN (SELECT value FROM json_each(@ids))
  AND label_id IN (SELECT value FROM json_each(@labelIds))`;

/**
 * The links of the images that the tables hold, for a FROM. A host's copy has none: the stored ones wait for this
 * machine's own images, whose ids the host has given to others.
 */
export function linksTable(): string {
  return holdsHostCopy() ? "(SELECT * FROM image_labels WHERE false)" : "image_labels";
}

export function getImageLabels(imageId: number): ImageLabel[] {
  return dbService.connection
    .prepare<[number], ImageLabel>(`
      SELECT l.id AS labelId, l.name, l.color, link.source, link.confidence
      FROM ${linksTable()} link JOIN labels l ON l.id = link.label_id
      WHERE link.image_id = ? ORDER BY l.name`)
    .all(imageId);
}

/** Puts every label on every image and answers the number of links written. */
export function setImagesLabels(
  ids: readonly number[],
  labelIds: readonly number[],
  source: LabelSource = "manual",
  confidence: number | null = null,
): number {
  const { connection } = dbService;
  const pairs = pairsOf(ids, labelIds);
  return dbService.transaction(() => {
    // Setting a label by hand withdraws an earlier rejection of it.
    if (source === "manual") {
      connection.prepare(`DELETE FROM label_negative_examples WHERE ${AMONG_PAIRS}`).run(pairs);
    }
    // Without the WHERE, SQLite would read ON CONFLICT as the start of a join condition.
    return connection
      .prepare(`
        INSERT INTO image_labels (image_id, label_id, source, confidence)
        SELECT image.value, label.value, @source, @confidence
        FROM json_each(@ids) image CROSS JOIN json_each(@labelIds) label WHERE true
        ON CONFLICT DO UPDATE SET source = excluded.source, confidence = excluded.confidence`)
      .run({ ...pairs, source, confidence }).changes;
  });
}

/** Answers the number of links removed. With `negativeFeedback` the AI labeller will not repeat its own. */
export function removeImagesLabels(
  ids: readonly number[],
  labelIds: readonly number[],
  negativeFeedback = false,
): number {
  const { connection } = dbService;
  const pairs = pairsOf(ids, labelIds);
  return dbService.transaction(() => {
    if (negativeFeedback) {
      connection
        .prepare(`
          INSERT INTO label_negative_examples (image_id, label_id)
          SELECT image_id, label_id FROM image_labels WHERE source = 'ai' AND ${AMONG_PAIRS}
          ON CONFLICT DO NOTHING`)
        .run(pairs);
    }
    return connection.prepare(`DELETE FROM image_labels WHERE ${AMONG_PAIRS}`).run(pairs).changes;
  });
}

function pairsOf(ids: readonly number[], labelIds: readonly number[]) {
  return { ids: JSON.stringify(ids), labelIds: JSON.stringify(labelIds) };
}
