import { yieldToEventLoop } from "@main/lib/time-slice";
import { dbService } from "@main/services/db";
import { AppError } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";
import { limitConcurrency } from "@shared/limit-concurrency";
import type { Label, LabelWithCount } from "@shared/types";
import { PLACED_IMAGES, type Scope, scopeCondition } from "../placed-images";
import { givenOr, mustExist, normText, withUniqueError } from "../rules";
import { linksTable } from "./label-link-repo";

interface LabelRow {
  id: number;
  name: string;
  color: string | null;
  ai_enabled: number;
  text_prompt: string | null;
  created_at: string;
  image_count?: number | null;
  ai_count?: number | null;
}

const LINKS_AT_ONCE = 500;

/** A label that is being merged into must not be deleted meanwhile. */
const inTurn = limitConcurrency(1);

/** One pass over the index and one over the table: looking up each link's source takes ten times as long. */
const LIBRARY_COUNTS = `
  SELECT label_id, image_count, image_count - coalesce(manual_count, 0) AS ai_count
  FROM (SELECT label_id, count(*) AS image_count FROM image_labels GROUP BY label_id)
  LEFT JOIN (
    SELECT label_id, count(*) AS manual_count FROM image_labels NOT INDEXED WHERE source = 'manual'
    GROUP BY label_id
  ) USING (label_id)`;

/** Every label; with a scope, only the images placed in it are counted. */
export async function listLabels(scope?: Scope | null): Promise<LabelWithCount[]> {
  const inScope = scope && scopeCondition(scope);
  const counts = inScope
    ? `SELECT link.label_id, count(*) AS image_count, sum(link.source = 'ai') AS ai_count
      FROM ${PLACED_IMAGES} CROSS JOIN ${linksTable()} link ON link.image_id = i.id WHERE ${inScope}
      GROUP BY link.label_id`
    : LIBRARY_COUNTS;
  const rows = await dbService.connection.readAside<LabelRow>(
    `SELECT l.*, linked.image_count, linked.ai_count FROM labels l
    LEFT JOIN (${counts}) linked ON linked.label_id = l.id
    ORDER BY l.name`,
    scope ?? {},
  );
  return rows.map(mapLabel);
}

export function getLabel(id: number): Label | null {
  const row = dbService.connection.prepare<[number], LabelRow>("SELECT * FROM labels WHERE id = ?").get(id);
  return row ? mapLabel(row) : null;
}

export function createLabel({ name, color, textPrompt }: IpcArgs<"labels:create">[0]): Label {
  const { lastInsertRowid } = withUniqueError("标签", "名称", () =>
    dbService.connection
      .prepare("INSERT INTO labels (name, color, text_prompt) VALUES (?, ?, ?)")
      .run(checkName(name), normText(color), normText(textPrompt)),
  );
  return requireLabel(Number(lastInsertRowid));
}

export function updateLabel(input: IpcArgs<"labels:update">[0]): Label {
  const stored = requireLabel(input.id);
  const name = checkName(input.name ?? stored.name);
  const color = normText(givenOr(input.color, stored.color));
  const aiEnabled = input.aiEnabled ?? stored.aiEnabled;
  const textPrompt = normText(givenOr(input.textPrompt, stored.textPrompt));
  withUniqueError("标签", "名称", () =>
    dbService.connection
      .prepare("UPDATE labels SET name = ?, color = ?, ai_enabled = ?, text_prompt = ? WHERE id = ?")
      .run(name, color, Number(aiEnabled), textPrompt, stored.id),
  );
  return requireLabel(stored.id);
}

/** Its links and negative examples go with it. */
export function deleteLabel(id: number): Promise<void> {
  return inTurn(async () => {
    await takeLinksOff(id);
    dbService.connection.prepare("DELETE FROM labels WHERE id = ?").run(id);
  });
}

export function mergeLabels(fromId: number, toId: number): Promise<Label> {
  return inTurn(async () => {
    if (fromId === toId) throw new AppError("E_LABEL_MERGE_SELF", "不能合并到自身");
    const target = mustExist(getLabel(toId), "目标标签");
    const { connection } = dbService;
    // Of an image that has both labels, the link that was made by hand stays.
    const copyLinks = connection.prepare(`
      INSERT INTO image_labels (image_id, label_id, source, confidence, created_at)
      SELECT image_id, ?, source, confidence, created_at FROM image_labels
      WHERE label_id = ? AND image_id IN (SELECT value FROM json_each(?))
      ON CONFLICT DO UPDATE SET source = excluded.source, confidence = excluded.confidence
        WHERE excluded.source = 'manual'`);
    await takeLinksOff(fromId, (imageIds) => copyLinks.run(toId, fromId, imageIds));

    dbService.transaction(() => {
      connection
        .prepare(`
          INSERT INTO label_negative_examples (image_id, label_id, created_at)
          SELECT image_id, ?, created_at FROM label_negative_examples WHERE label_id = ?
          ON CONFLICT DO NOTHING`)
        .run(toId, fromId);
      // As when it is set by hand: that withdraws an earlier rejection.
      connection
        .prepare(`
          DELETE FROM label_negative_examples WHERE label_id = @toId AND image_id IN (
            SELECT image_id FROM image_labels WHERE label_id = @toId AND source = 'manual'
              AND image_id = label_negative_examples.image_id)`)
        .run({ toId });
      connection.prepare("DELETE FROM labels WHERE id = ?").run(fromId);
    });
    return target;
  });
}

/**
 * In steps, because a label may have tens of thousands of links. Each step is whole, so that a merge that was
 * cut short can be done again. After the last one there is no pause in which the label could get new links.
 */
async function takeLinksOff(labelId: number, keep?: (imageIds: string) => void): Promise<void> {
  const { connection } = dbService;
  const someImages = connection
    .prepare<[number, number], number>("SELECT image_id FROM image_labels WHERE label_id = ? LIMIT ?")
    .pluck();
  const removeLinks = connection.prepare(
    "DELETE FROM image_labels WHERE label_id = ? AND image_id IN (SELECT value FROM json_each(?))",
  );
  for (;;) {
    const imageIds = someImages.all(labelId, LINKS_AT_ONCE);
    if (imageIds.length === 0) return;
    dbService.transaction(() => {
      keep?.(JSON.stringify(imageIds));
      removeLinks.run(labelId, JSON.stringify(imageIds));
    });
    await yieldToEventLoop();
  }
}

function checkName(given: string): string {
  const name = normText(given);
  if (!name) throw new AppError("E_LABEL_NAME_REQUIRED", "标签名称不能为空");
  return name;
}

function requireLabel(id: number): Label {
  return mustExist(getLabel(id), "标签");
}

function mapLabel(row: LabelRow): LabelWithCount {
  const imageCount = row.image_count ?? 0;
  const aiImageCount = row.ai_count ?? 0;
  return {
    id: row.id,
    name: row.name,
    color: row.color,
    aiEnabled: row.ai_enabled === 1,
    textPrompt: row.text_prompt,
    createdAt: row.created_at,
    imageCount,
    manualImageCount: imageCount - aiImageCount,
    aiImageCount,
  };
}
