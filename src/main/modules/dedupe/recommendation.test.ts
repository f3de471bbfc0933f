/*
 * Checks on square pictures which copy `recommendKeep` picks, with what reasons and with how much
 * confidence.
 */
import { expect, it } from "vitest";
import { recommendKeep } from "./recommendation";

type Sizes = [edge: number, fileSize: number][];

// In the first case the scores are about 0.0914 and 0.0083, and their lead of 0.083 times 5 gives
// 0.415. In the fourth, 8000×8000 is capped at full resolution, so the score is 0.6 + 0.4 × 0.9 =
// 0.96 against 0.6 and 0.4.
it.each<[string, Sizes, string, string[], number]>([
  [
    "the larger copy",
    [
      [500, 1e5],
      [2000, 5e5],
    ],
    "1",
    ["最高分辨率 2000×2000", "最大文件 0.5MB"],
    0.415,
  ],
  [
    "pixels before bytes",
    [
      [200, 5e6],
      [4000, 1e5],
    ],
    "1",
    ["最高分辨率 4000×4000"],
    0.509,
  ],
  [
    "the first of equal ones",
    [
      [100, 2 ** 18],
      [100, 2 ** 18],
    ],
    "0",
    ["最高分辨率 100×100", "最大文件 0.3MB"],
    0,
  ],
  [
    "the best all round",
    [
      [9000, 1000],
      [100, 2e7],
      [8000, 9 * 2 ** 20],
    ],
    "2",
    ["综合评分最高"],
    1,
  ],
  [
    "the first of unreadable ones",
    [
      [0, 0],
      [0, 0],
    ],
    "0",
    ["综合评分最高"],
    0,
  ],
])("recommends %s", (_, sizes, keepItemId, reason, confidence) => {
  const items = sizes.map(([edge, fileSize], id) => ({ id: `${id}`, width: edge, height: edge, fileSize }));

  expect(recommendKeep(items)).toEqual({ keepItemId, reason, confidence: expect.closeTo(confidence) });
});
