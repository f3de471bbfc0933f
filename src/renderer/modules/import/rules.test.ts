import { parseMetaCsv } from "@renderer/lib/intake/meta-csv";
import type { ScanTrace } from "@shared/types";
import { expect, it } from "vitest";
import { csvNames, type FolderCsv, groupByFolder, mergeCsvResults, withLoaded } from "./intake/folder-csv";
import { describeScan, type ScanFacts } from "./intake/rules";
import { duplicatePathsOf, matchStatsOf, withMeta } from "./review/rules";
import { importOrder, underUploadNames } from "./submission/rules";

const items = (...relPaths: string[]) =>
  relPaths.map((relPath) => ({
    path: `/${relPath}`,
    filename: relPath.split("/").at(-1)!,
    relPath,
    sizeBytes: 1,
  }));

const csvFile = (path: string, text: string) => ({
  path,
  filename: path.split("/").at(-1)!,
  result: parseMetaCsv(text),
});
const csvForAll = (text: string) => groupByFolder([csvFile("", text)], []);

it("lets the later CSV win, and counts as a conflict only what the files define differently", () => {
  const files = ["文件名,标题\n1,同\n2,旧\n3,乙\n3,乙", "文件名,标题\n1,同\n2.png,新\n,无名"];

  expect(mergeCsvResults(files.map(parseMetaCsv))).toEqual({
    metaMap: { 1: { title: "同" }, 2: { title: "新" }, 3: { title: "乙" } },
    rowCount: 6,
    errors: ["第 4 行：文件名为空，已跳过"],
    conflicts: ["2"],
  });
});

it("matches by exact name, then by relative path, and sends the metadata under the file's name", () => {
  const csv = csvForAll("文件名,标题\na.png,名\nin/a,路径\nin/b,乙\nc,丙\nd,\né,戊");
  const onMac = "é.png".normalize("NFD");
  const rows = withMeta(items("in/a.jpg", "in/b.png", "C.png", "d.png", "constructor.png", onMac), csv);
  const noTarget = { storeId: null, categoryId: null, groupId: null };

  expect(matchStatsOf(rows, csv)).toEqual({ matched: 5, unmatchedRows: ["c"], sharedRows: [], noMeta: 2 });
  expect(importOrder(rows, noTarget, true)).toEqual({
    storeId: 0,
    categoryId: 0,
    groupId: 0,
    metaMap: { a: { title: "名" }, b: { title: "乙" }, d: {}, é: { title: "戊" } },
    batchReplace: true,
  });
});

it("lets each folder's CSV speak of the pictures that lie with it", () => {
  const pictures = items("a/1.png", "a/2.png", "b/图/1.png", "b/图/1.jpg", "c/1.png");
  const titles = (csv: FolderCsv[]) => withMeta(pictures, csv).map(({ meta }) => meta?.title);
  const load = (current: FolderCsv[], path: string, text: string) =>
    withLoaded(current, groupByFolder([csvFile(path, `文件名,标题\n${text}`)], pictures));

  let csv = load([], "/a/m.csv", "1,甲一\n2,甲二");
  csv = load(csv, "/b/m.csv", "1,乙一\n2,乙二");
  expect(titles(csv)).toEqual(["甲一", "甲二", "乙一", "乙一", undefined]);
  expect(matchStatsOf(withMeta(pictures, csv), csv)).toEqual({
    matched: 3,
    unmatchedRows: ["2"],
    sharedRows: ["1"],
    noMeta: 1,
  });

  expect(csvNames(csv)).toBe("a/m.csv、b/m.csv");

  csv = load(csv, "/a/m.csv", "2,甲二改");
  expect(titles(csv)).toEqual([undefined, "甲二改", "乙一", "乙一", undefined]);
  csv = load(csv, "/elsewhere/m.csv", "1,都一");
  expect(titles(csv)).toEqual(["都一", undefined, "都一", "都一", "都一"]);
});

it("keeps each design's metadata through a chain of upload renames", () => {
  const csv = csvForAll("文件名,标题\nCat,大\ncat,小\ncat_1,一");
  const renames = [
    { from: "cat.png", to: "cat_1.png" },
    { from: "cat_1.png", to: "cat_1_1.png" },
  ];

  const rows = underUploadNames(withMeta(items("Cat.png", "cat.png", "cat_1.png"), csv), renames);

  expect(rows.map(({ filename, meta }) => `${filename} ${meta?.title}`)).toEqual([
    "Cat.png 大",
    "cat_1.png 小",
    "cat_1_1.png 一",
  ]);
});

it("takes names that differ only in folder or extension for duplicates", () => {
  expect([...duplicatePathsOf(items("1.png", "2.png", "1.jpg", "x/1.png", "1.5.png"))]).toEqual([
    "/1.png",
    "/1.jpg",
    "/x/1.png",
  ]);
  const spellings = items("a_t_000001.png", "A_T_000001.jpg");
  expect([duplicatePathsOf(spellings).size, duplicatePathsOf(spellings, true).size]).toEqual([0, 2]);
});

const ROOT: ScanTrace = { collectedFrom: "root", rootImageCount: 2, ignoredSubdirs: [], nestedCsvPaths: [] };
const SUBDIR: ScanTrace = {
  ...ROOT,
  collectedFrom: "subdir",
  subdirName: "a",
  nestedCsvPaths: ["C:\\a\\m.csv"],
};
const MATCHED = { matched: 3, unmatchedRows: [], sharedRows: [], noMeta: 0 };

it.each<[Partial<ScanFacts>, string, string, string?]>([
  [
    { trace: { ...ROOT, ignoredSubdirs: ["x", "y"] }, matchStats: MATCHED },
    "warn",
    "只取这一层，x/、y/ 未导入",
    "explain",
  ],
  [{ trace: { ...SUBDIR, ignoredSubdirs: ["b"] } }, "warn", "来自 a/ · 忽略了 b/", "explain"],
  [{ trace: SUBDIR }, "warn", "来自 a/ · 检测到 m.csv，未自动载入", "load-csv"],
  [{ trace: SUBDIR, matchStats: MATCHED }, "ok", "来自 a/ · 已匹配 m.csv（2/2）"],
  [{ matchStats: { ...MATCHED, unmatchedRows: ["z"] } }, "info", "已匹配 m.csv（2/2）", "explain"],
  [{ missingLevel: "store", matchStats: MATCHED }, "warn", "还没有店铺，请先创建店铺", "create"],
  [{ emptyScanNotice: "没有找到图片" }, "info", "未发现元信息 CSV，可直接入库；Excel 表格请先另存为 CSV"],
])("explains a scan (%#)", (facts, tone, text, action = undefined) => {
  expect(describeScan({ imageCount: 2, csvName: "m.csv", matchStats: null, ...facts })).toEqual({
    tone,
    text: `已识别 2 张图片 · ${text}`,
    action,
  });
});
