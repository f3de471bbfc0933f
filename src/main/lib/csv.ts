/** For a spreadsheet. Without the byte-order mark, Excel reads the file in the system's code page. */
export function toCsv(rows: readonly (readonly string[])[]): string {
  return `\uFEFF${rows.map((cells) => cells.map(quoteIfNeeded).join(",")).join("\r\n")}`;
}

function quoteIfNeeded(cell: string): string {
  return /[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}
