import Papa from "papaparse";

export interface CsvRow {
  /** The header is 1. Blank rows are given too, and counted. */
  line: number;
  /** Trimmed. */
  cells: string[];
  /**
   * "quote": a quote without its partner has drawn the lines that follow into this row. "length": the row is
   * longer than any table's, and reading ends there.
   */
  trouble?: "quote" | "length";
}

export const UNPAIRED_QUOTE = "引号没有成对，这一行和后面的内容可能没有读到，请检查 CSV";

const PORTION_LENGTH = 2 ** 16;
const MAX_ROW_LENGTH = 2 ** 20;

/** Parses a little at a time, so that the caller of a long file can pause after any row. */
export function* readCsvRows(text: string): Iterable<CsvRow> {
  let line = 1;
  let portionLength = PORTION_LENGTH;
  for (let start = 0; start < text.length; ) {
    // The parser would drop the mark, and count one character too few.
    if (text[start] === "\uFEFF") start++;
    const portionEnd = start + portionLength;
    const rows = parsePortion(text.slice(start, portionEnd));
    // The last row may go on behind the portion.
    if (portionEnd < text.length) rows.pop();

    for (const { cells, trouble } of rows) yield { line: line++, cells, trouble };
    start += rows.at(-1)?.end ?? 0;
    portionLength = rows.length > 0 ? PORTION_LENGTH : portionLength * 4;
    if (portionLength > MAX_ROW_LENGTH) return yield { line, cells: [], trouble: "length" };
  }
}

function parsePortion(text: string) {
  const rows: (Omit<CsvRow, "line"> & { end: number })[] = [];
  Papa.parse<string[]>(text, {
    delimiter: ",",
    newline: "\n",
    step({ data, errors, meta }) {
      // The parser makes good sense of a stray quote within a line.
      const trouble = errors.length > 0 && data.some((cell) => cell.includes("\n")) ? "quote" : undefined;
      rows.push({ cells: data.map((cell) => cell.trim()), trouble, end: meta.cursor });
    },
  });
  return rows;
}
