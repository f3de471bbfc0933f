/*
 * Compares the piecewise writer and parser with `JSON.stringify` and `JSON.parse`, which set the
 * expected result for whole documents; broken ones have to end in a SyntaxError.
 */
import { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { expect, it } from "vitest";
import { parseInPieces, stringifyInPieces } from "./json-stream";

/**
 * Brackets, quotes and backslashes inside keys and strings must not be taken for structure.
 */
const DOCUMENT = {
  'key with ["': "],[\\",
  tables: { empty: [], rows: [{ note: '狗 "}],\\"', nested: [[1, {}], []] }, null, "\\", -1.5e-7] },
  last: [0],
};

const cutEvery = (length: number, json: string) =>
  Readable.from(json.match(new RegExp(`.{1,${length}}`, "gs")) ?? []);

it("writes what JSON.stringify writes, also for a list that is made on the way", async () => {
  const long = Array.from({ length: 50_000 }, (_, id) => ({ id }));

  // An iterator can be read only once. The list takes over 600,000 characters, so the text comes
  // in several pieces.
  const written = await text(stringifyInPieces({ ...DOCUMENT, long: long.values() }));

  expect(written).toBe(JSON.stringify({ ...DOCUMENT, long }));
});

// Pieces of 1 part each backslash from the character it escapes, so that state must outlast a
// piece.
it.each([1, 2, 7, 1000])("reads what JSON.parse reads from pieces of %i", async (length) => {
  for (const json of [JSON.stringify(DOCUMENT), JSON.stringify(DOCUMENT, null, 2), "[1,[2]]"]) {
    expect(await parseInPieces(cutEvery(length, json))).toEqual(JSON.parse(json));
  }
});

it("takes no broken or cut-off document for a whole one", async () => {
  const json = JSON.stringify(DOCUMENT);
  const cutOff = Array.from(json, (_, length) => json.slice(0, length));

  // In `[1}}` the first `}` ends the list as `]` would, but is copied to the outline, which
  // `JSON.parse` then refuses.
  for (const broken of [...cutOff, '{"a":[1,]}', '{"a":[,1]}', '{"a":[1}}', '{"a":[{]]}', "[1][2]"]) {
    await expect(parseInPieces(cutEvery(5, broken)), broken).rejects.toThrow(SyntaxError);
  }
});
