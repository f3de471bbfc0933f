// The two forms of the record file, read row by row so that a long one can be read in slices.

import { isUtf8 } from "node:buffer";
import { readCsvRows, UNPAIRED_QUOTE } from "@shared/csv-rows";
import { errorMessage } from "@shared/errors";
import { isRecord } from "@shared/is-record";
import { decodeSpreadsheetText } from "@shared/spreadsheet-text";
import type { RiskPackageIssue } from "@shared/types";
import { issue, type Report, reportTo } from "./issues";

export interface RawRecord {
  /** Of a CSV file the row, the header being the first. */
  line: number;
  /**
   * Unchecked: JSONL may bring values of any JSON type, CSV brings strings.
   */
  fields: Record<string, unknown>;
}

/** The file as a whole cannot be read on. */
export class RecordFileError extends Error {}

/**
 * Blank lines and the CSV header count towards this too.
 */
const MAX_LINES = 100_000;
const MAX_LINE_LENGTH = 1_000_000;
const MAX_COLUMNS = 1000;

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

/** Null stands for a line that is no record, so that the caller can pause or stop after any line. */
export function* readJsonl(bytes: Buffer, issues: RiskPackageIssue[]): Iterable<RawRecord | null> {
  // Checked before decoding, which would silently put replacement characters in place of invalid
  // bytes.
  if (!isUtf8(bytes)) throw new RecordFileError("记录文件不是 UTF-8 编码，请转换后重试");
  for (let line = 1, start = 0; start < bytes.length; line++) {
    const lineFeed = bytes.indexOf("\n", start);
    // The last line may lack its line feed. If it has one, `start` then equals the length and no
    // empty line follows. Searching bytes is enough, as no multi-byte UTF-8 character contains the
    // byte of a line feed.
    const end = lineFeed < 0 ? bytes.length : lineFeed;
    assertFewLines(line);
    // Measured in bytes, before the line is turned into a string.
    if (end - start > MAX_LINE_LENGTH) throw tooLong(line);
    yield parseJsonLine(bytes.toString("utf8", start, end), line, issues);
    start = end + 1;
  }
}

export function* readCsv(bytes: Buffer, issues: RiskPackageIssue[]): Iterable<RawRecord | null> {
  const report = reportTo(issues);
  let columns: string[] | undefined;
  for (const { line, cells, trouble } of readCsvRows(decodeSpreadsheetText(bytes))) {
    assertFewLines(line);
    if (trouble === "length") throw tooLong(line);
    // Reading goes on after an unpaired quote: the row is reported and comes out as null, unless
    // it is the header.
    if (trouble) issues.push(issue("E_RECORD_PARSE", UNPAIRED_QUOTE, { line }));

    if (!columns) {
      columns = readHeader(cells, report);
    } else if (!trouble && cells.some(Boolean)) {
      // Cells are matched to names by position. With the header "kind,foo,title", the row "text,x"
      // gives kind "text" and an empty title; "foo" is left out.
      const named = columns.flatMap((name, index) =>
        CSV_COLUMNS.has(name) ? [[name, cells[index] ?? ""]] : [],
      );
      yield { line, fields: Object.fromEntries(named) };
    } else {
      yield null;
    }
  }
  // Reached without columns when there was not a single row.
  if (!columns) report("E_RECORD_PARSE", "CSV 为空");
}

function assertFewLines(line: number): void {
  if (line > MAX_LINES) throw new RecordFileError(`记录文件超过 ${MAX_LINES} 行上限，请拆成多个风险数据包`);
}

function tooLong(line: number): RecordFileError {
  return new RecordFileError(`记录文件的第 ${line} 行过长`);
}

/**
 * A blank line is skipped without an issue. Broken JSON and valid JSON that is no object, such as
 * 5, both end in the `catch` and cost just this line.
 */
function parseJsonLine(json: string, line: number, issues: RiskPackageIssue[]): RawRecord | null {
  if (!json.trim()) return null;
  try {
    const fields: unknown = JSON.parse(json);
    if (!isRecord(fields)) throw new Error("每行必须是 JSON 对象");
    return { line, fields };
  } catch (error) {
    issues.push(issue("E_RECORD_PARSE", `JSONL 解析失败：${errorMessage(error)}`, { line }));
    return null;
  }
}

function readHeader(cells: string[], report: Report): string[] {
  if (cells.length > MAX_COLUMNS) throw new RecordFileError(`CSV 超过 ${MAX_COLUMNS} 列上限`);
  const names = cells.map((cell) => cell.toLowerCase());
  // Compared in lower case, so "Kind,title,kind" repeats "kind": its second place is 2, while
  // `indexOf` finds 0.
  const repeated = new Set(names.filter((name, index) => names.indexOf(name) < index));
  if (repeated.size > 0) report("E_DUPLICATE_HEADER", `CSV 表头重复：${[...repeated].join(", ")}`);
  if (cells.some((cell) => cell !== cell.toLowerCase())) report("W_HEADER_CASE", "CSV 表头不是全小写");
  for (const name of names)
    if (!CSV_COLUMNS.has(name)) report("W_UNKNOWN_COLUMN", `未知列 ${name}，已忽略`, name);
  return names;
}
