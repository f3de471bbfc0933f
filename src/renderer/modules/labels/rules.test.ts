import { testLabel } from "@kit/labels";
import { expect, it } from "vitest";
import { describeRun, filterLabels, type LabelQuery } from "./rules";

// In the order of the database, which compares code points.
const LABELS = [
  testLabel({ name: "Hot dog", imageCount: 2, createdAt: "2025-01-02 00:00:00" }),
  testLabel({ name: "出单", imageCount: 2, createdAt: "2025-01-03 00:00:00", aiEnabled: false }),
  testLabel({ name: "波浪", imageCount: 9, createdAt: "2025-01-01 00:00:00" }),
];

it.each<[Partial<LabelQuery>, string[]]>([
  [{}, ["波浪", "Hot dog", "出单"]],
  [{ sort: "created-desc" }, ["出单", "Hot dog", "波浪"]],
  [{ sort: "name-asc" }, ["波浪", "出单", "Hot dog"]],
  [{ filter: "ai" }, ["波浪", "Hot dog"]],
  [{ filter: "manual" }, ["出单"]],
  [{ search: " hot DOG " }, ["Hot dog"]],
  [{ search: "dog", filter: "manual" }, []],
])("lists under %j: %j", (query, names) => {
  const listed = filterLabels(LABELS, { filter: "all", search: "", sort: "count-desc", ...query });

  expect(listed.map(({ name }) => name)).toEqual(names);
});

it("tells of the images that a run had to skip", () => {
  const result = { scanned: 9, applied: 2, skippedNoVector: 3 };
  expect(describeRun({ status: "finished", result })).toBe(
    "扫描 9 张，新增 2 条 AI 标签（3 张还没有识别，已跳过；做一次「同步盘点」后再打标即可补上）",
  );
});
