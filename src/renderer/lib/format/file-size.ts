/**
 * 1536 bytes give "1.5 KB"; from 1024 KB on, "1.00 MB".
 */
export function formatFileSize(sizeBytes: number): string {
  const kilobytes = sizeBytes / 1024;
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(2)} MB`;
}
