// The gallery's search box: keywords separated by commas, any of which may occur in any searched column.

import { dbService } from "@main/services/db";
import type { Clause } from "./image-filter";

const SEARCHED_COLUMNS = ["name", "original_filename", "product_id", "title", "element_desc", "note"];

/** Every keyword costs LIKE a pass over the texts: a pasted list of item codes would take many seconds. */
const MAX_KEYWORDS_FOR_LIKE = 4;

/** A character that nobody types, so that no keyword matches across two columns. */
const BETWEEN_COLUMNS = "\x1f";

/** The condition on `i`; null when the text holds no keyword. */
export function matchKeywords(search: string): Clause | null {
  const keywords = [...new Set(search.split(",").map((keyword) => keyword.trim()))].filter(Boolean);
  if (keywords.length === 0) return null;
  if (keywords.length <= MAX_KEYWORDS_FOR_LIKE) return like(keywords);

  // In a regular expression each "%" would multiply the backtracking, so those keywords stay with LIKE.
  const open = like(keywords.filter((keyword) => keyword.includes("%")));
  const keywordIds = findInOnePass(keywords.filter((keyword) => !keyword.includes("%")));
  return {
    sql: `(i.id IN (SELECT value FROM json_each(@keywordIds)) OR ${open.sql})`,
    params: { ...open.params, keywordIds: JSON.stringify(keywordIds) },
  };
}

function like(keywords: readonly string[]): Clause {
  const tests = keywords.flatMap((_, index) =>
    SEARCHED_COLUMNS.map((column) => `i.${column} LIKE @keyword${index}`),
  );
  return {
    sql: `(${tests.join(" OR ") || "false"})`,
    params: Object.fromEntries(keywords.map((keyword, index) => [`keyword${index}`, `%${keyword}%`])),
  };
}

/** Finds what LIKE would: only ASCII letters match in either case, and "_" stands for any one character. */
function findInOnePass(keywords: readonly string[]): number[] {
  if (keywords.length === 0) return [];
  const lowered = keywords.map((keyword) => [...keyword.replace(/[A-Z]/g, (letter) => letter.toLowerCase())]);
  const pattern = new RegExp(anyOf(lowered), "u");

  const rows = dbService.connection
    .prepare<[string], [id: number, text: string]>(
      `SELECT id, lower(concat_ws(?, ${SEARCHED_COLUMNS.join(", ")})) FROM images`,
    )
    .raw()
    .all(BETWEEN_COLUMNS);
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
