import { composed } from "@shared/compare-text";

/**
 * A regular expression that finds any of the words in a `composed` text. A pasted list may hold thousands:
 * words that begin alike share a branch, so the time does not grow with their number.
 */
export function patternOfAny(words: readonly string[]): string {
  return anyOf(words.map((word) => [...composed(word)]));
}

function anyOf(words: readonly string[][]): string {
  if (words.length === 1) return words.flat().map(literal).join("");

  const branches = new Map<string, string[][]>();
  for (const [first, ...rest] of words) {
    if (first === undefined) return "";
    const branch = branches.get(first) ?? [];
    branch.push(rest);
    branches.set(first, branch);
  }
  return `(?:${Array.from(branches, ([first, rests]) => literal(first) + anyOf(rests)).join("|")})`;
}

function literal(character: string): string {
  return character.replace(/[$()*+.?[\\\]^{|}]/, "\\$&");
}
