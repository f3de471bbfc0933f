// The gallery's search box: keywords separated by commas, any of which may occur in any searched column.

import { dbService } from "@main/services/db";
import type { Clause } from "../placed-images";
import { type Scope, scopeCondition } from "../placed-images";

const SEARCHED_COLUMNS = ["name", "original_filename", "product_id", "title", "element_desc", "note"];

/** Every keyword costs LIKE a pass over the texts: a pasted list of item codes would take many seconds. */
const MAX_KEYWORDS_FOR_LIKE = 4;

/** A character that nobody types, so that no keyword matches across two columns. */
const BETWEEN_COLUMNS = "\x1f";

/**
 * The condition on `i`; null when the text holds no keyword. The item codes that reuse gave an image in the
 * scope count too: they are what the cells show and what the orders name.
 */
export function matchKeywords(search: string, scope: Scope): Clause | null {
  const keywords = [...new Set(search.split(",").map((keyword) => keyword.trim()))].filter(Boolean);
  if (keywords.length === 0) return null;
  if (keywords.length <= MAX_KEYWORDS_FOR_LIKE) return like(keywords, scope);

  // In a regular expression each "%" would multiply the backtracking, so those keywords stay with LIKE.
  const open = like(
    keywords.filter((keyword) => keyword.includes("%")),
    scope,
  );
  const keywordIds = findInOnePass(
    keywords.filter((keyword) => !keyword.includes("%")),
    scope,
  );
  return {
    sql: `(i.id IN (SELECT value FROM json_each(@keywordIds)) OR ${open.sql})`,
    params: { ...open.params, keywordIds: JSON.stringify(keywordIds) },
  };
}

function like(keywords: readonly string[], scope: Scope): Clause {
  if (keywords.length === 0) return { sql: "false" };
  const anyIn = (column: string) =>
    keywords.map((_, index) => `${column} LIKE @keyword${index}`).join(" OR ");
  return {
    sql: `(${SEARCHED_COLUMNS.map((column) => anyIn(`i.${column}`)).join(" OR ")}
      OR i.id IN (SELECT p.image_id FROM ${reusesIn(scope)} AND (${anyIn("p.code")})))`,
    params: Object.fromEntries(keywords.map((keyword, index) => [`keyword${index}`, `%${keyword}%`])),
  };
}

/** To be bound with the scope. */
function reusesIn(scope: Scope): string {
  return `placements p WHERE p.origin = 'reuse' AND p.status = 'active' AND ${scopeCondition(scope) ?? "true"}`;
}

/** Finds what LIKE would: only ASCII letters match in either case, and "_" stands for any one character. */
function findInOnePass(keywords: readonly string[], scope: Scope): number[] {
  if (keywords.length === 0) return [];
  const lowered = keywords.map((keyword) => [...keyword.replace(/[A-Z]/g, (letter) => letter.toLowerCase())]);
  const pattern = new RegExp(anyOf(lowered), "u");

  const rows = dbService.connection
    .prepare<object, [id: number, text: string]>(
      `SELECT id, lower(concat_ws(@separator, ${SEARCHED_COLUMNS.join(", ")})) FROM images
      UNION ALL SELECT p.image_id, lower(p.code) FROM ${reusesIn(scope)}`,
    )
    .raw()
    .all({ ...scope, separator: BETWEEN_COLUMNS });
  return rows.filter(([, text]) => pattern.test(text)).map(([id]) => id);
}

/** Keywords that begin alike share a branch, so the time does not grow with their number. */
function anyOf(keywords: readonly string[][]): string {
  if (keywords.length === 1) return keywords.flat().map(toPattern).join("");

  const branches = new Map<string, string[][]>();
  for (const [first, ...rest] of keywords) {
    if (first === undefined) return "";
    const branch = branches.get(first) ?? [];
    branch.push(rest);
    branches.set(first, branch);
  }
  return `(?:${Array.from(branches, ([first, rests]) => toPattern(first) + anyOf(rests)).join("|")})`;
}

function toPattern(character: string): string {
  return character === "_" ? `[^${BETWEEN_COLUMNS}]` : character.replace(/[$()*+.?[\\\]^{|}]/, "\\$&");
}
