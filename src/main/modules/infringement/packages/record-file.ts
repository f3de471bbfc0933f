// The two forms of the record file, read row by row so that a long one can be read in slices.

import { isRecord } from "@main/lib/is-record";
import { errorMessage } from "@shared/errors";
import type { RiskPackageIssue } from "@shared/types";
import { issue, type Report, reportTo } from "./issues";

export interface RawRecord {
  /** Of a CSV file the row, the header being the first. */
  line: number;
  fields: Record<string, unknown>;
}

const CSV_COLUMNS = new Set([
  "kind",
  "verdict",
  "image",
  "image_sha256",
  "category",
  "title",
  "description",
  "keywords",
  "score",
  "source",
  "external_ref",
  "product_id",
  "platform",
  "occurred_at",
  "negative_of",
  "raw_json",
]);

export function* readJsonl(text: string, issues: RiskPackageIssue[]): Iterable<RawRecord> {
  for (const [index, json] of text.split("\n").entries()) {
    if (!json.trim()) continue;
    const line = index + 1;
    try {
      const fields: unknown = JSON.parse(json);
      if (!isRecord(fields)) throw new Error("每行必须是 JSON 对象");
      yield { line, fields };
    } catch (error) {
      issues.push(issue("E_RECORD_PARSE", `JSONL 解析失败：${errorMessage(error)}`, { line }));
    }
  }
}

export function* readCsv(text: string, issues: RiskPackageIssue[]): Iterable<RawRecord> {
  const report = reportTo(issues);
  let columns: string[] | undefined;
  let line = 0;
  for (const cells of parseCsv(text)) {
    line++;
    if (!columns) {
      columns = readHeader(cells, report);
    } else if (cells.some((cell) => cell.trim())) {
      const named = columns.flatMap((name, index) =>
        CSV_COLUMNS.has(name) ? [[name, cells[index] ?? ""]] : [],
      );
      yield { line, fields: Object.fromEntries(named) };
    }
  }
  if (!columns) report("E_RECORD_PARSE", "CSV 为空");
}

function readHeader(cells: string[], report: Report): string[] {
  const names = cells.map((cell) => cell.trim().toLowerCase());
  const repeated = new Set(names.filter((name, index) => names.indexOf(name) < index));
  if (repeated.size > 0) report("E_DUPLICATE_HEADER", `CSV 表头重复：${[...repeated].join(", ")}`);
  if (cells.some((cell) => cell !== cell.toLowerCase())) report("W_HEADER_CASE", "CSV 表头不是全小写");
  for (const name of names)
    if (!CSV_COLUMNS.has(name)) report("W_UNKNOWN_COLUMN", `未知列 ${name}，已忽略`, name);
  return names;
}

/** Blank rows are given too, because they count for the line numbers. */
function* parseCsv(text: string): Iterable<string[]> {
  let row: string[] = [];
  let cell = "";
  let isQuoted = false;
  for (let index = text.startsWith("\uFEFF") ? 1 : 0; index < text.length; index++) {
    const character = text[index];
    if (isQuoted && text.startsWith('""', index)) cell += text[index++];
    else if (character === '"') isQuoted = !isQuoted;
    else if (isQuoted) cell += character;
    else if (character === "," || character === "\n") {
      row.push(cell);
      cell = "";
      if (character === ",") continue;
      yield row;
      row = [];
    } else if (character !== "\r") cell += character;
  }
  if (cell || row.length > 0) yield [...row, cell];
}
