// The edits that leave an image's file alone. Each call changes all of its images or none.

import { dbService } from "@main/services/db";
import { logInfo, logWarn } from "@main/services/logger";
import { AppError } from "@shared/errors";
import type { IpcArgs, IpcData } from "@shared/ipc";
import { nameSome } from "@shared/name-some";
import type { ImageChangeSource, ImageMeta } from "@shared/types";
import { givenOr } from "../rules";
import { logChange } from "./change-log-repo";

type Metadata = Record<keyof ImageMeta, string | null>;
type MetadataRow = Metadata & { id: number };

/** In the order in which a change-log line names them. */
const FIELDS = [
  ["productId", "产品ID"],
  ["title", "标题"],
  ["elementDesc", "元素描述"],
  ["note", "备注"],
] as const;

/** More would push everything else out of the log file. */
const LOGGED_CODES = 5000;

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

/** An entry is named by any of its image's item codes. The counts are of images, which two entries may share. */
export function importMetaCsv(metaMap: Record<string, ImageMeta>): IpcData<"images:import-meta-csv"> {
  const findByName = dbService.connection.prepare<[string], MetadataRow>(`${SELECT_METADATA} WHERE name = ?`);
  const homeCodes = homeCodesOfReuses(Object.keys(metaMap).map((name) => name.trim()));
  const notFound: string[] = [];
  const matchedIds = new Set<number>();
  const updatedIds = new Set<number>();
  dbService.transaction(() => {
    for (const [name, meta] of Object.entries(metaMap)) {
      const code = name.trim();
      const homeCode = homeCodes.get(code);
      const stored = findByName.get(code) ?? (homeCode && findByName.get(homeCode));
      if (!stored) {
        notFound.push(code);
        continue;
      }
      matchedIds.add(stored.id);
      if (applyEdit(stored, filledCellsOf(meta), "csv")) updatedIds.add(stored.id);
    }
  });
  const [updated, unchanged] = [updatedIds.size, matchedIds.size - updatedIds.size];
  logInfo(
    "MAIN",
    `[gallery] 批量补充元信息：更新 ${updated}，无变化 ${unchanged}，未匹配 ${notFound.length}`,
  );
  if (notFound.length > 0) logWarn("MAIN", `[gallery] CSV 未匹配的货号：${nameSome(notFound, LOGGED_CODES)}`);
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

/** In one pass, since no index covers the codes. Older libraries may give a code to two images: it names neither. */
function homeCodesOfReuses(codes: string[]): Map<string, string> {
  const rows = dbService.connection
    .prepare<[string], { code: string; homeCode: string }>(`
      SELECT p.code, i.name AS homeCode FROM placements p NOT INDEXED CROSS JOIN images i ON i.id = p.image_id
      WHERE p.origin = 'reuse' AND p.status = 'active' AND p.code IN (SELECT value FROM json_each(?))
      GROUP BY p.code HAVING count(*) = 1`)
    .all(JSON.stringify(codes));
  return new Map(rows.map(({ code, homeCode }) => [code, homeCode]));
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
