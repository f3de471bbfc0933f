/** The texts call this "MB", as Windows does. */
export const MIB = 1024 * 1024;

/** The bare number, such as "1.5". */
export function inMiB(bytes: number, decimals = 1): string {
  return (bytes / MIB).toFixed(decimals);
}
