import { installFakeApi, toastsShown } from "@kit/fake-api";
import { act, renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { useMetaCsvImport } from "./use-meta-csv-import";

const DOG_IN_GBK = Uint8Array.of(0xb9, 0xb7);

async function importCsv(parts: BlobPart[], outcome = { updated: 1, unchanged: 0, notFound: ["B"] }) {
  const api = installFakeApi({
    "images:import-meta-csv": () => outcome,
    "images:list": () => ({ items: [], total: 0 }),
    "labels:counts": () => [],
  });
  const { result } = renderHook(useMetaCsvImport);
  await act(() => result.current.handleMetaCsv(new File(parts, "meta.csv")));
  return api.sent("images:import-meta-csv");
}

it.each([
  ["UTF-8", "狗"],
  ["GBK", DOG_IN_GBK],
])("reads a table in %s, and says what did not match", async (_, title) => {
  expect(await importCsv(["filename,title\nA.png,", title, "\nB,x\n,y"])).toEqual([
    { A: { title: "狗" }, B: { title: "x" } },
  ]);
  expect(toastsShown()).toEqual([
    "error: 元信息补充完成：更新 1 张，无变化 0 张，未匹配 1 张（B）；CSV 警告 1 条（第 4 行：文件名为空，已跳过）",
  ]);
});

it.each([
  [1, [], /^success: 元信息补充完成：更新 0 张，无变化 1 张$/],
  [0, [..."abcdef"], /^error: 元信息未补充.*未匹配 6 张（a、b、c、d、e 等，详见.*日志）$/],
])("is a success only when every row has found its image (%#)", async (unchanged, notFound, toast) => {
  await importCsv(["filename,title\nA,x"], { updated: 0, unchanged, notFound });
  expect(toastsShown()).toEqual([expect.stringMatching(toast)]);
});

it.each([
  ["filename,title\n", "error: CSV 无有效数据行"],
  ["货号,title\nA,x", "error: 缺少「文件名」一列。「文件名」一列要填货号"],
])("sends nothing of a table without usable rows (%#)", async (text, toast) => {
  expect([await importCsv([text]), toastsShown()]).toEqual([[], [toast]]);
});
