// The gallery's search box: words separated by commas, any of which may occur in any searched column.

import { patternOfAny } from "@main/lib/word-pattern";
import type { Clause } from "../placed-images";
import { type Scope, scopeCondition } from "../placed-images";

const SEARCHED_COLUMNS = ["name", "original_filename", "product_id", "title", "element_desc", "note"];

/** A character that nobody types, so that no word matches across two columns. */
const BETWEEN_COLUMNS = "char(31)";

/**
 * The condition on `i`; null when the text holds no word. The item codes that reuse gave an image in the
 * scope count too: they are what the cells show and what the orders name.
 */
export function matchKeywords(search: string, scope: Scope): Clause | null {
  const words = search
    .split(/[,，、]/)
    .map((word) => word.trim())
    .filter(Boolean);
  if (words.length === 0) return null;
  return {
    sql: `(
      text_matches(concat_ws(${BETWEEN_COLUMNS}, ${SEARCHED_COLUMNS.map((column) => `i.${column}`)}), @words)
      OR i.id IN (
        SELECT p.image_id FROM placements p NOT INDEXED -- the index lacks the codes, so a scan is ten times quicker
        WHERE p.origin = 'reuse' AND p.status = 'active' AND ${scopeCondition(scope) ?? "true"}
          AND text_matches(p.code, @words)
      )
    )`,
    params: { words: patternOfAny(words) },
  };
}
