// The finished size, bleed and delivery rules of a store's category.

import { dbService } from "@main/services/db";
import type {
  BleedSpec,
  CategoryWithCount,
  ConvertSizePreset,
  DeliverRatio,
  OutputFormat,
} from "@shared/types";

/** Every column is absent or null for a category without a preset. */
export interface SizeRow {
  width?: number | null;
  height?: number | null;
  bleed_top?: number | null;
  bleed_right?: number | null;
  bleed_bottom?: number | null;
  bleed_left?: number | null;
  bleed_mode?: string | null;
  deliver_ratio_w?: number | null;
  deliver_ratio_h?: number | null;
  deliver_format?: string | null;
}

interface SizeInput {
  width?: number;
  height?: number;
  bleed?: Partial<BleedSpec>;
  deliverRatio?: DeliverRatio | null;
  deliverFormat?: OutputFormat | null;
}

type SizeFields = Pick<CategoryWithCount, "width" | "height" | "bleed" | "deliverRatio" | "deliverFormat">;

export function getSize(storeId: number, categoryId: number): ConvertSizePreset | null {
  const row = dbService.connection
    .prepare<[number, number], SizeRow>(
      "SELECT * FROM store_category_sizes WHERE store_id = ? AND category_id = ?",
    )
    .get(storeId, categoryId);
  const { width, height, ...delivery } = mapSize(row ?? {});
  return isPositive(width) && isPositive(height) ? { width, height, ...delivery } : null;
}

/** Without a whole size nothing is written. A form that knows no bleed leaves the stored one alone. */
export function upsertSize(storeId: number, categoryId: number, input: SizeInput): void {
  const { width, height, bleed, deliverRatio: ratio, deliverFormat } = input;
  if (!isPositive(width) || !isPositive(height)) return;

  const { connection } = dbService;
  connection
    .prepare(`
      INSERT INTO store_category_sizes (store_id, category_id, width, height) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET width = excluded.width, height = excluded.height`)
    .run(storeId, categoryId, width, height);
  if (!bleed) return;

  const { top, right, bottom, left, mode } = bleed;
  connection
    .prepare(`
      UPDATE store_category_sizes SET
        bleed_top = coalesce(?, bleed_top), bleed_right = coalesce(?, bleed_right),
        bleed_bottom = coalesce(?, bleed_bottom), bleed_left = coalesce(?, bleed_left),
        bleed_mode = coalesce(?, bleed_mode), deliver_ratio_w = ?, deliver_ratio_h = ?, deliver_format = ?
      WHERE store_id = ? AND category_id = ?`)
    .run(top, right, bottom, left, mode, ratio?.w, ratio?.h, deliverFormat, storeId, categoryId);
}

export function mapSize(row: SizeRow): SizeFields {
  const { deliver_ratio_w: w, deliver_ratio_h: h, deliver_format: format } = row;
  return {
    width: row.width ?? null,
    height: row.height ?? null,
    bleed: mapBleed(row),
    deliverRatio: w && h ? { w, h } : null,
    deliverFormat: format === "jpg" || format === "png" ? format : null,
  };
}

function mapBleed(row: SizeRow): BleedSpec {
  const { bleed_mode: mode } = row;
  return {
    top: Math.max(0, row.bleed_top ?? 0),
    right: Math.max(0, row.bleed_right ?? 0),
    bottom: Math.max(0, row.bleed_bottom ?? 0),
    left: Math.max(0, row.bleed_left ?? 0),
    mode: mode === "extend" || mode === "color" ? mode : "mirror",
  };
}

function isPositive(pixels: number | null | undefined): pixels is number {
  return (pixels ?? 0) > 0;
}
