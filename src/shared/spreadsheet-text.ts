/** Excel on a Chinese Windows saves "CSV" as GBK, which read as UTF-8 would fill the metadata with rubbish. */
export function decodeSpreadsheetText(bytes: ArrayBuffer | Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder("gb18030").decode(bytes);
  }
}
