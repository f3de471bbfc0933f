// The table of product data that sellers prepare in a spreadsheet: a header, then one image to a record.

import { decodeSpreadsheetText } from "@shared/spreadsheet-text";
import type { ImageMeta } from "@shared/types";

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

const FILENAME_HEADERS = ["filename", "文件名", "name"];
const META_HEADERS: [keyof ImageMeta, string[]][] = [
  ["productId", ["product_id", "productid", "产品id"]],
  ["title", ["title", "标题"]],
  ["elementDesc", ["element_desc", "elementdesc", "元素描述"]],
  ["note", ["note", "备注"]],
];

export function parseMetaCsv(text: string): CsvParseResult {
  const [header, ...records] = splitRecords(text.replace(/^\uFEFF/, ""));
  if (!header) return failure("CSV 为空");

  const columnOf = (names: string[]) => header.findIndex((name) => names.includes(name.toLowerCase()));
  const filenameColumn = columnOf(FILENAME_HEADERS);
  if (filenameColumn < 0) return failure("缺少 filename 列（表头需包含 filename 或 文件名）");
  const metaColumns = META_HEADERS.map(([field, names]) => ({ field, column: columnOf(names) }));

  const entries: [string, ImageMeta][] = [];
  const errors: string[] = [];
  for (const [index, record] of records.entries()) {
    const filename = record[filenameColumn];
    if (!filename) {
      errors.push(`第 ${index + 2} 行：文件名为空，已跳过`);
      continue;
    }
    const meta: ImageMeta = {};
    for (const { field, column } of metaColumns) if (record[column]) meta[field] = record[column];
    entries.push([stripExt(filename), meta]);
  }
  return { metaMap: Object.fromEntries(entries), rowCount: entries.length, errors };
}

export async function readMetaCsv(file: File): Promise<CsvParseResult> {
  return parseMetaCsv(decodeSpreadsheetText(await file.arrayBuffer()));
}

export function stripExt(filename: string): string {
  return filename.replace(/\.[^.]+$/, "");
}

function failure(error: string): CsvParseResult {
  return { metaMap: {}, rowCount: 0, errors: [error] };
}

/** The records that are not blank, with their fields trimmed. A CRLF thus needs no rule of its own. */
function splitRecords(text: string): string[][] {
  const records: string[][] = [];
  let record: string[] = [];
  let field = "";
  let quoted = false;

  const endField = () => {
    record.push(field.trim());
    field = "";
  };
  const endRecord = () => {
    endField();
    if (record.some(Boolean)) records.push(record);
    record = [];
  };

  for (let index = 0; index < text.length; index++) {
    const character = text[index];
    if (quoted && text.startsWith('""', index)) {
      field += '"';
      index++;
    } else if (character === '"') quoted = !quoted;
    else if (quoted) field += character;
    else if (character === ",") endField();
    else if (character === "\n" || character === "\r") endRecord();
    else field += character;
  }
  endRecord();
  return records;
}
