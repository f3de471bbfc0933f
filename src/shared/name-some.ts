/** "a、b、c", or the first `limit` of them and " 等". */
export function nameSome(names: readonly string[], limit: number): string {
  return names.slice(0, limit).join("、") + (names.length > limit ? " 等" : "");
}
