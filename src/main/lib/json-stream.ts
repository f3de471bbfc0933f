// JSON documents that consist of a few very long lists. As one string such a document would hold the thread
// for seconds, and beyond 512 MB there is no such string at all.

import { isRecord } from "@shared/is-record";
import { TimeSlice } from "./time-slice";

const PIECE_LENGTH = 256 * 1024;
/** Far above any library. Small objects take twenty times the memory of their text, which may be a stranger's. */
const MAX_ITEMS = 5_000_000;
const MAX_ITEM_LENGTH = 64 * 1024 * 1024;

/** The text of `JSON.stringify`, in pieces. A list may be any iterable, which is then read only as needed. */
export async function* stringifyInPieces(value: unknown): AsyncIterable<string> {
  const slice = new TimeSlice();
  let piece = "";
  for (const token of tokensOf(value)) {
    piece += token;
    if (piece.length < PIECE_LENGTH) continue;
    yield piece;
    piece = "";
    await slice.yieldIfSpent();
  }
  yield piece;
}

/** `JSON.parse` of the joined pieces, which may be cut anywhere. */
export async function parseInPieces(pieces: AsyncIterable<string>): Promise<unknown> {
  const parser = new ListwiseParser();
  const slice = new TimeSlice();
  for await (const piece of pieces) {
    parser.add(piece);
    await slice.yieldIfSpent();
  }
  return parser.end();
}

function* tokensOf(value: unknown): Iterable<string> {
  if (isList(value)) {
    yield "[";
    let count = 0;
    for (const item of value) yield (count++ > 0 ? "," : "") + JSON.stringify(item);
    yield "]";
  } else if (isRecord(value)) {
    yield "{";
    for (const [index, [key, member]] of Object.entries(value).entries()) {
      yield `${index > 0 ? "," : ""}${JSON.stringify(key)}:`;
      yield* tokensOf(member);
    }
    yield "}";
  } else {
    yield JSON.stringify(value);
  }
}

function isList(value: unknown): value is Iterable<unknown> {
  return typeof value === "object" && value !== null && Symbol.iterator in value;
}

/**
 * Only finds where the items of the outermost lists end. Each item goes through `JSON.parse` alone, and so
 * does the rest of the document, in which a list's number stands for the list.
 */
class ListwiseParser {
  private outline = "";
  private readonly lists: unknown[][] = [];
  private itemCount = 0;
  private items: unknown[] = [];
  /** What has been read of the current item, or of the outline since the last list. */
  private text = "";
  /** 0 outside the lists, 1 between a list's items. */
  private depth = 0;
  private isInString = false;
  private isEscaped = false;

  add(piece: string): void {
    let start = 0;
    for (let at = this.nextMark(piece, 0); at < piece.length; at = this.nextMark(piece, at + 1)) {
      const mark = piece[at];
      if (!this.endsText(mark)) continue;
      this.take(this.text + piece.slice(start, at), mark);
      this.text = "";
      start = at + 1;
    }
    this.text += piece.slice(start);
    if (this.text.length > MAX_ITEM_LENGTH || this.itemCount > MAX_ITEMS) {
      throw new RangeError("The document is too large");
    }
  }

  end(): unknown {
    if (this.depth > 0) throw new SyntaxError("Unexpected end of JSON input");
    return JSON.parse(this.outline + this.text, (_key, value) =>
      Array.isArray(value) ? this.lists[value[0]] : value,
    );
  }

  /** The position of the next bracket or comma outside a string; the piece's length when there is none. */
  private nextMark(piece: string, from: number): number {
    for (let at = from; at < piece.length; at++) {
      if (this.isEscaped) {
        this.isEscaped = false;
        continue;
      }
      const pattern = this.isInString ? STRING_MARKS : STRUCTURE_MARKS;
      pattern.lastIndex = at;
      if (!pattern.test(piece)) break;
      at = pattern.lastIndex - 1;
      if (piece[at] === "\\") this.isEscaped = true;
      else if (piece[at] === '"') this.isInString = !this.isInString;
      else return at;
    }
    return piece.length;
  }

  /** Follows the nesting, and tells whether the mark opens an outermost list or ends one of its items. */
  private endsText(mark: string | undefined): boolean {
    if (this.depth === 0) return mark === "[" && ++this.depth === 1;
    if (mark === ",") return this.depth === 1;
    this.depth += mark === "[" || mark === "{" ? 1 : -1;
    return this.depth === 0;
  }

  private take(text: string, mark: string | undefined): void {
    if (mark === "[") {
      this.items = [];
      this.outline += `${text}[${this.lists.push(this.items) - 1}`;
      return;
    }
    const isEmptyList = mark !== "," && this.items.length === 0 && text.trim() === "";
    if (!isEmptyList) this.items.push(JSON.parse(text));
    this.itemCount++;
    if (mark !== ",") this.outline += mark;
  }
}

const STRING_MARKS = /["\\]/g;
const STRUCTURE_MARKS = /["[\]{},]/g;
