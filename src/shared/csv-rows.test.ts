/*
 * Checks that rows stay whole across several of the reader's portions, with commas and line breaks
 * inside quotes.
 */
import { expect, it } from "vitest";
import { readCsvRows } from "./csv-rows";

it("reads a long table as if it were parsed in one piece", () => {
  const rows = Array.from({ length: 9000 }, (_, index) => [
    `${index}`,
    `"${"小狗,\n".repeat(index % 9)}"`,
    "\uFEFFx",
  ]);
  const text = rows.map((row) => `${row.join(",")}\r\n`).join("");

  const read = [...readCsvRows(text)];

  // Index 8999 gives 8999 % 9 = 8 repeats; a blank row follows it.
  expect(read.at(-2)).toEqual({ line: 9000, cells: ["8999", `${"小狗,\n".repeat(8)}`.trim(), "x"] });
  expect(read.slice(0, 9000).map(({ line, cells }) => line - Number(cells[0]))).toEqual(Array(9000).fill(1));
});
