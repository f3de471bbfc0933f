// The table of product data that sellers prepare in a spreadsheet: a header, then one image to a record.

import { MIB } from "@shared/bytes";
import { composed } from "@shared/compare-text";
import { MAX_CSV_SIZE_BYTES, SUPPORTED_FORMATS } from "@shared/constants";
import { readCsvRows, UNPAIRED_QUOTE } from "@shared/csv-rows";
import { decodeSpreadsheetText } from "@shared/spreadsheet-text";
import type { ImageMeta } from "@shared/types";
import { shallow } from "zustand/shallow";

export interface CsvParseResult {
  /** By file name without its extension. */
  metaMap: Record<string, ImageMeta>;
  /** The records that gave an entry, even one that a later record replaced. At 0 the read has failed. */
  rowCount: number;
  errors: string[];
}

/** Without the byte-order mark Excel would not read the file as UTF-8. */
export const META_CSV_TEMPLATE =
  "\uFEFF文件名,产品ID,标题,元素描述,备注\n示例图01,SKU-123,夏季T恤,胸前印花图案,主图用\n";

const PICTURE_ENDING = new RegExp(`\\.(${SUPPORTED_FORMATS.join("|")})$`, "i");
const FILENAME_HEADERS = ["filename", "文件名", "name"];
const META_HEADERS: [keyof ImageMeta, string[]][] = [
  ["productId", ["product_id", "productid", "产品id"]],
  ["title", ["title", "标题"]],
  ["elementDesc", ["element_desc", "elementdesc", "元素描述"]],
  ["note", ["note", "备注"]],
];

export function parseMetaCsv(text: string): CsvParseResult {
  // A spreadsheet on an old Mac ends its lines with the first of the two characters alone.
  const rows = readCsvRows(text.replace(/\r\n?/g, "\n"));
  const [header, ...records] = [...rows].filter(({ cells, trouble }) => trouble || cells.some(Boolean));
  if (!header) return failure("CSV 为空");

  // The gallery itself writes "产品 ID".
  const names = header.cells.map((name) => name.replace(/\s/g, "").toLowerCase());
  const columnOf = (accepted: string[]) => names.findIndex((name) => accepted.includes(name));
  const filenameColumn = columnOf(FILENAME_HEADERS);
  if (filenameColumn < 0) return failure("缺少「文件名」一列");
  const metaColumns = META_HEADERS.map(([field, accepted]) => ({ field, column: columnOf(accepted) }));

  const metas = new Map<string, ImageMeta>();
  const errors: string[] = [];
  let rowCount = 0;
  for (const [index, { cells, trouble }] of records.entries()) {
    const line = `第 ${index + 2} 行`;
    const filename = cells[filenameColumn];
    if (trouble || !filename) {
      errors.push(`${line}：${trouble ? UNPAIRED_QUOTE : "文件名为空，已跳过"}`);
      continue;
    }
    const meta: ImageMeta = {};
    for (const { field, column } of metaColumns) if (cells[column]) meta[field] = cells[column];

    const name = nameInCsv(filename);
    const earlier = metas.get(name);
    if (earlier && !shallow(earlier, meta))
      errors.push(`${line}：「${name}」在前面已有一行，内容不同，以这一行为准`);
    metas.set(name, meta);
    rowCount++;
  }
  return { metaMap: Object.fromEntries(metas), rowCount, errors };
}

export async function readMetaCsv(file: File): Promise<CsvParseResult> {
  if (file.size > MAX_CSV_SIZE_BYTES)
    throw new Error(`${file.name} 超过 ${MAX_CSV_SIZE_BYTES / MIB}MB，未载入`);
  return parseMetaCsv(decodeSpreadsheetText(await file.arrayBuffer()));
}

/**
 * The name by which a record and its image find each other. Only a picture's ending is one: "1.1" and "小狗.v2"
 * are whole names.
 */
export function nameInCsv(filename: string): string {
  return composed(filename.replace(PICTURE_ENDING, ""));
}

function failure(error: string): CsvParseResult {
  return { metaMap: {}, rowCount: 0, errors: [error] };
}
