import type { ParsedName } from "./types";

/**
 * Of two found files with the same key, both may ask for one number of one group: a name can leave out its group's
 * code. They are registered together and the oldest first, so that it keeps its item code.
 */
export function rivalKey({ storeCode, categoryCode, seq }: ParsedName): string {
  return `${storeCode}_${categoryCode}_${seq}`;
}
