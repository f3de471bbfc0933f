import { expect, it } from "vitest";
import { groupNearHashes } from "./near-hashes";

const X = 0xf0f0_f0f0_0f0f_0f0fn;
const FAR = 0x5555_5555_aaaa_aaaan;
/** Five bits from X, across both halves and the sign of each; Z is six more away. */
const Y = X ^ 0x8000_0001_8000_0003n;
const Z = Y ^ 0x0700_0000_0000_0700n;

it.each<[string, bigint[], [index: number, distance: number][][]]>([
  [
    "links through a third that comes last",
    [X, Z, Y],
    [
      [
        [0, 5],
        [1, 6],
        [2, 5],
      ],
    ],
  ],
  ["keeps seven bits apart", [X, X ^ 0x7fn], []],
  [
    "orders the groups by their first members",
    [FAR, X, Y, FAR],
    [
      [
        [0, 0],
        [3, 0],
      ],
      [
        [1, 5],
        [2, 5],
      ],
    ],
  ],
  ["unites nothing with the empty hash", [0n, 0n, 1n], []],
])("%s", async (_, hashes, expected) => {
  const groups = await groupNearHashes(
    hashes.map((hash, index) => ({ hash, index })),
    6,
    async () => {},
  );

  expect(
    groups.map((group) => group.map(({ item, similarity }) => [item.index, (1 - similarity) * 64])),
  ).toEqual(expected);
});
