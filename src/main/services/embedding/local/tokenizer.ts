/*
 * Turns text into the fixed-length token ids that a CLIP text model takes. `load` reads the
 * vocabulary and the merges, and ranks each merge by its place in the list. From then on a text is
 * lower-cased and cut into pieces, each piece becomes byte symbols that are joined pair by pair in
 * rank order, and the vocabulary maps the results to ids. The symbols of a piece are kept for the
 * life of the instance, so a repeated word is merged once.
 */
import { forEachInSlices } from "@main/lib/time-slice";
import { readMerges, readVocabulary } from "./tokenizer-files";

export const CLIP_SOT = 49406;
export const CLIP_EOT = 49407;
export const CLIP_CONTEXT_LEN = 77;
export const START_MARKER = "<|startoftext|>";
const END_MARKER = "<|endoftext|>";
const END_OF_WORD = "</w>";

/**
 * Digits are taken singly while letters run together: "it's 42" gives "it", "'s", "4", "2". The
 * endings must stand before the last alternative, which would take the apostrophe alone.
 */
const TOKEN_PATTERN =
  /<\|startoftext\|>|<\|endoftext\|>|'s|'t|'re|'ve|'m|'ll|'d|\p{L}+|\p{N}|[^\s\p{L}\p{N}]+/giu;
const BYTE_CHARACTERS = buildByteEncoder();

export interface ClipTokenBatch {
  inputIds: Int32Array;
  attentionMask: Int32Array;
}

/** CLIP's byte-level BPE tokenizer. */
export class ClipBpeTokenizer {
  /**
   * Seeded with the markers so that one inside a text stays a single symbol and is not split into
   * bytes.
   */
  private readonly symbolsByPiece = new Map([
    [START_MARKER, [START_MARKER]],
    [END_MARKER, [END_MARKER]],
  ]);

  private constructor(
    private readonly vocabulary: Map<string, number>,
    private readonly mergeRanks: Map<string, number>,
  ) {}

  static async load(vocabPath: string, mergesPath: string): Promise<ClipBpeTokenizer> {
    const [vocabulary, merges] = await Promise.all([readVocabulary(vocabPath), readMerges(mergesPath)]);
    const mergeRanks = new Map<string, number>();
    await forEachInSlices(merges, (merge, rank) => mergeRanks.set(merge, rank));
    return new ClipBpeTokenizer(vocabulary, mergeRanks);
  }

  /** Without the markers, and of any length. Symbols that the vocabulary lacks are dropped. */
  encode(text: string): number[] {
    const pieces =
      text
        .replace(/\p{White_Space}+/gu, " ")
        .toLowerCase()
        .match(TOKEN_PATTERN) ?? [];
    return pieces
      .flatMap((piece) => this.symbolsOf(piece))
      .flatMap((symbol) => this.vocabulary.get(symbol) ?? []);
  }

  encodeForClip(text: string): ClipTokenBatch {
    // Cutting to 75 ids leaves room for both markers, so a long text loses its tail but not its
    // end marker.
    const sequence = [CLIP_SOT, ...this.encode(text).slice(0, CLIP_CONTEXT_LEN - 2), CLIP_EOT];
    const inputIds = new Int32Array(CLIP_CONTEXT_LEN);
    inputIds.set(sequence);
    // Two tokens make a sequence of 4: the mask is then 4 ones and 73 zeros, and the unused ids
    // stay 0.
    return { inputIds, attentionMask: new Int32Array(CLIP_CONTEXT_LEN).fill(1, 0, sequence.length) };
  }

  private symbolsOf(piece: string): string[] {
    const cached = this.symbolsByPiece.get(piece);
    if (cached) return cached;

    // Works on UTF-8 bytes, so "é" starts as two symbols and no character is beyond the alphabet.
    let symbols = Array.from(Buffer.from(piece), (byte) => BYTE_CHARACTERS.charAt(byte));
    symbols.push(`${symbols.pop()}${END_OF_WORD}`);
    // Each round shortens the list by at least one symbol, so the loop ends.
    for (let merge = this.firstMerge(symbols); merge; merge = this.firstMerge(symbols)) {
      symbols = applyMerge(symbols, merge);
    }
    // The cached array itself is handed out, so callers must not change it.
    this.symbolsByPiece.set(piece, symbols);
    return symbols;
  }

  /** The pair of neighbours with the lowest rank. */
  private firstMerge(symbols: string[]): string | null {
    let first: string | null = null;
    let lowestRank = Number.POSITIVE_INFINITY;
    for (let index = 0; index < symbols.length - 1; index++) {
      const pair = pairAt(symbols, index);
      const rank = this.mergeRanks.get(pair);
      if (rank !== undefined && rank < lowestRank) [first, lowestRank] = [pair, rank];
    }
    return first;
  }
}

function applyMerge(symbols: string[], merge: string): string[] {
  const merged: string[] = [];
  for (let index = 0; index < symbols.length; ) {
    // Pairs are taken from the left without overlap: "a a a" under the merge "a a" becomes "aa",
    // "a".
    const length = index + 1 < symbols.length && pairAt(symbols, index) === merge ? 2 : 1;
    merged.push(symbols.slice(index, index + length).join(""));
    index += length;
  }
  return merged;
}

/**
 * The space is an unambiguous separator, because the byte 0x20 is itself written as U+0120 within
 * symbols.
 */
function pairAt(symbols: string[], index: number): string {
  return `${symbols[index]} ${symbols[index + 1]}`;
}

/** One visible character for each byte value: a printable byte stands for itself, the others count up from U+0100. */
export function buildByteEncoder(): string {
  let nextStandIn = 0x100;
  const codes = Array.from({ length: 256 }, (_, byte) => {
    const isPrintable = (byte >= 0x21 && byte <= 0x7e) || (byte >= 0xa1 && byte !== 0xad);
    return isPrintable ? byte : nextStandIn++;
  });
  return String.fromCharCode(...codes);
}
