// The edits that leave an image's file alone. Each call changes all of its images or none.

import { dbService } from "@main/services/db";
import { logInfo } from "@main/services/logger";
import { AppError } from "@shared/errors";
import type { IpcArgs, IpcData } from "@shared/ipc";
import type { ImageChangeSource, ImageMeta } from "@shared/types";
import { logChange } from "./change-log-repo";
import { givenOr } from "./rules";

type Metadata = Record<keyof ImageMeta, string | null>;
type MetadataRow = Metadata & { id: number };

/** In the order in which a change-log line names them. */
const FIELDS = [
  ["productId", "产品ID"],
  ["title", "标题"],
  ["elementDesc", "元素描述"],
  ["note", "备注"],
] as const;

const SELECT_METADATA =
  "SELECT id, product_id AS productId, title, element_desc AS elementDesc, note FROM images";

export function updateMeta({ ids, ...edit }: IpcArgs<"images:update-meta">[0]): void {
  const findById = dbService.connection.prepare<[number], MetadataRow>(`${SELECT_METADATA} WHERE id = ?`);
  dbService.transaction(() => {
    for (const id of ids) {
      const stored = findById.get(id);
      if (stored) applyEdit(stored, edit, "manual");
    }
  });
}

/** The entries are named by archive name. */
export function importMetaCsv(metaMap: Record<string, ImageMeta>): IpcData<"images:import-meta-csv"> {
  const findByName = dbService.connection.prepare<[string], MetadataRow>(`${SELECT_METADATA} WHERE name = ?`);
  const notFound: string[] = [];
  let updated = 0;
  let unchanged = 0;
  dbService.transaction(() => {
    for (const [name, meta] of Object.entries(metaMap)) {
      const stored = findByName.get(name.trim());
      if (!stored) notFound.push(name.trim());
      else if (applyEdit(stored, filledCellsOf(meta), "csv")) updated++;
      else unchanged++;
    }
  });
  logInfo(
    "MAIN",
    `[gallery] 批量补充元信息：更新 ${updated}，无变化 ${unchanged}，未匹配 ${notFound.length}`,
  );
  return { updated, unchanged, notFound };
}

/** Every image gets its line in the change log, also one that was already in that state. */
export function setUnavailable(ids: readonly number[], unavailable: boolean): void {
  const { connection } = dbService;
  const idList = JSON.stringify(ids);
  dbService.transaction(() => {
    const { changes } = connection
      .prepare("UPDATE images SET unavailable = ? WHERE id IN (SELECT value FROM json_each(?))")
      .run(Number(unavailable), idList);
    if (changes < new Set(ids).size) throw new AppError("E_DB_NOT_FOUND", "图片不存在");
    connection
      .prepare(`
        INSERT INTO image_change_logs (image_id, summary, source) SELECT value, ?, 'manual' FROM json_each(?)`)
      .run(unavailable ? "标记下架" : "恢复上架", idList);
  });
}

/** Answers whether anything changed. No value and the empty text count as the same. */
function applyEdit(stored: MetadataRow, edit: Partial<Metadata>, source: ImageChangeSource): boolean {
  const next = { ...stored };
  const pieces: string[] = [];
  for (const [field, label] of FIELDS) {
    next[field] = givenOr(edit[field], stored[field]);
    if ((next[field] ?? "") === (stored[field] ?? "")) continue;
    pieces.push(`${label}：${stored[field] || "空"} → ${next[field] || "空"}`);
  }
  if (pieces.length === 0) return false;

  dbService.connection
    .prepare("UPDATE images SET product_id = ?, title = ?, element_desc = ?, note = ? WHERE id = ?")
    .run(next.productId, next.title, next.elementDesc, next.note, stored.id);
  logChange(stored.id, pieces.join("；"), source);
  return true;
}

/** An empty cell never clears a field. */
function filledCellsOf({ productId, title, elementDesc, note }: ImageMeta): ImageMeta {
  return {
    productId: productId || undefined,
    title: title || undefined,
    elementDesc: elementDesc || undefined,
    note: note?.trim() || undefined,
  };
}
