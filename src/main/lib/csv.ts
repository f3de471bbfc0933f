/** For a spreadsheet. Without the byte-order mark, Excel reads the file in the system's code page. */
export function toCsv(rows: readonly (readonly string[])[]): string {
  return `\uFEFF${rows.map((cells) => cells.map(disarmFormula).map(quoteIfNeeded).join(",")).join("\r\n")}`;
}

/** File names and the titles in packages come from outside, and a spreadsheet would run "=…" as a formula. */
function disarmFormula(cell: string): string {
  return /^[=+\-@\t\r]/.test(cell) ? `'${cell}` : cell;
}

function quoteIfNeeded(cell: string): string {
  return /[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}
