import { testLabel } from "@kit/labels";
import type { ImageLabel } from "@shared/types";
import { expect, it } from "vitest";
import { labelCandidates } from "./detail/rules";
import {
  boundBefore,
  dateChipText,
  inputToBound,
  isQuickRange,
  labelOptions,
  scopeChipText,
  toggleFacet,
} from "./filter-bar/rules";
import { columnCount, similarityColor } from "./grid/rules";
import { type Entity, filterEntities } from "./levels/rules";

const namesOf = (records: { name: string }[]) => records.map(({ name }) => name);

it("gives the grid a column for every 220 px, between two and ten", () => {
  expect([0, 647, 648, 1307, 1308, 2187, 2188, 3000].map(columnCount)).toEqual([2, 2, 3, 5, 6, 9, 10, 10]);
});

it("colours a similarity by its step", () => {
  const [red, orange, amber, grey] = ["#dc2626", "#c2410c", "#a16207", "#52525b"];
  expect([0.85, 0.8499, 0.6, 0.35, 0.3499].map(similarityColor)).toEqual([red, orange, orange, amber, grey]);
});

it.each([
  ["  ", ["T恤", "抱枕"]],
  [" bz ", ["抱枕"]],
  ["夏季", ["T恤"]],
  ["160", ["T恤"]],
  ["nu", []],
])("finds cards by %j", (keyword, names) => {
  const categories = [
    { name: "T恤", code: "T", remark: "夏季主推", width: 1200, height: 1600 },
    { name: "抱枕", code: "BZ", remark: null, width: null, height: null },
  ] as Entity[];
  expect(namesOf(filterEntities(categories, keyword))).toEqual(names);
});

it("writes a quick range in local time, and recognises it for a minute while it has no end", () => {
  const [now, day] = [new Date(2025, 2, 15, 0, 20, 30).getTime(), 86_400_000];
  const from = boundBefore(day, now);

  expect(from).toBe("2025-03-14 00:20:00");
  expect(isQuickRange(day, from, "", now)).toBe(true);
  expect(isQuickRange(day, from, "", now + 30_000)).toBe(false);
  expect(isQuickRange(day, from, "2025-03-15 00:00:00", now)).toBe(false);
});

it("has a range begin and end with the whole minutes that were chosen", () => {
  const chosen = "2025-03-15T20:30";
  expect([inputToBound(chosen, "from"), inputToBound(chosen, "to")]).toEqual([
    "2025-03-15 20:30:00",
    "2025-03-15 20:30:59",
  ]);
});

it("words the chips", () => {
  const [from, to] = ["2025-03-01 08:00:00", "2025-03-09 20:00:00"];
  expect([dateChipText(from, to), dateChipText(from, ""), dateChipText("", to)]).toEqual([
    "日期：2025-03-01 ~ 2025-03-09",
    "日期：2025-03-01 起",
    "日期：至 2025-03-09",
  ]);
  expect([[..."甲乙丙"], [..."甲乙丙丁戊"]].map(scopeChipText)).toEqual([
    "范围：甲、乙、丙",
    "范围：甲、乙、丙 等 5 项",
  ]);
});

it("does not carry the ids of another level's facet over, and drops an emptied facet", () => {
  expect(toggleFacet({ type: "store", ids: [1, 2] }, "group", 2)).toEqual({ type: "group", ids: [2] });
  expect(toggleFacet({ type: "group", ids: [2] }, "group", 2)).toBeNull();
});

it("orders the filter's labels: chosen, then by live count, then by pinyin", () => {
  const labels = [..."猫狗鱼鸟"].map((name, id) => testLabel({ id, name, imageCount: 9 }));
  const counts = new Map([1, 1, 5].map((count, id) => [id, count]));

  expect(labelOptions(labels, counts, [3]).map(({ name, count }) => name + count)).toEqual([
    "鸟0",
    "鱼5",
    "狗1",
    "猫1",
  ]);
});

it("offers an image the labels that it lacks: the six most used, or eight that match", () => {
  const labels = [..."jihgfedcba"].map((letter, id) =>
    testLabel({ id, name: `Dog ${letter}`, imageCount: -id }),
  );
  const offered = (query: string) =>
    namesOf(labelCandidates(labels, [{ labelId: 1 } as ImageLabel], query))
      .join("")
      .replaceAll("Dog ", "");

  expect([offered(" "), offered(" dog ")]).toEqual(["jhgfed", "abcdefgh"]);
});
