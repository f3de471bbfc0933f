/*
 * Exercises the CSV and image exports through their requests and compares what ends up on disk.
 * Each test writes to temporary folders of its own. The image tests build their items with
 * checkedImage, whose hash matches the file it writes, and then break that match or the target
 * folder on purpose.
 */
import { hash } from "node:crypto";
import { readdirSync, readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import { useRiskLibrary } from "@kit/risk";
import { request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { readTree, writeTree } from "@kit/tree";
import { hashService } from "@main/services/hash";
import type { InfringementExportGroup, InfringementResultItem } from "@shared/types";
import { afterEach, beforeEach, expect, it, vi } from "vitest";

/**
 * Its digits return in the exported names as 2026-03-01-08-05-09, without the milliseconds and
 * with no shift to local time.
 */
const scannedAt = "2026-03-01T08:05:09.123Z";

// The void keeps the helper's return value from Vitest, which would run a returned function as a
// cleanup.
beforeEach(() => void useRiskLibrary());
afterEach(() => vi.restoreAllMocks());

it("writes a row for each finding, and one for a design without any", async () => {
  const outputDir = tempDir();
  // Similarity is a fraction and confidence already a percentage, so 0.9523 becomes 95.2% and 87.5
  // stays 87.5%. The category "future" has no label and must come out as it is.
  const findings = [
    {
      source: "vector",
      riskLevel: "high",
      category: "trademark",
      label: "近似",
      entryTitle: "勾",
      similarity: 0.9523,
    },
    {
      source: "cloud",
      riskLevel: "medium",
      category: "future",
      label: "x",
      description: "甲\n乙",
      confidence: 87.5,
    },
  ];
  const signals = [
    { type: "keyword", label: "词" },
    { type: "meta", label: "低" },
  ];
  const items = [
    {
      filename: 'a,"b".png',
      sha256: "1",
      conclusion: "high",
      coverage: "full",
      review: "risk",
      findings,
      signals,
    },
    {
      filename: "=c.png",
      sha256: "2",
      conclusion: "not_checked",
      coverage: "none",
      review: "unreviewed",
      findings: [],
      signals: [],
    },
  ] as unknown as InfringementResultItem[];

  const result = await request("infringement:export-results", { items, format: "csv", outputDir, scannedAt });

  // Two findings and one row for the design without any make three; the header is not counted.
  expect(result).toEqual({ filePath: join(outputDir, "侵权检测_2026-03-01-08-05-09.csv"), rows: 3 });
  // Splitting at CRLF leaves the bare line feed inside the quoted description intact. The
  // apostrophe before "=c.png" stops a spreadsheet from reading the name as a formula.
  expect(readFileSync(result.filePath, "utf8").split("\r\n")).toEqual([
    "\uFEFF文件,SHA-256,结论,覆盖度,人工复核,命中来源,风险等级,命中分类,命中标签,命中条目,相似度,置信度,命中描述,提示项",
    '"a,""b"".png",1,高风险,本地 + 云端,已确认有风险,视觉近似,高风险,商标,近似,勾,95.2%,,,文件名关键词：词；提示：低',
    '"a,""b"".png",1,高风险,本地 + 云端,已确认有风险,云端审核,中风险,future,x,,,87.5%,"甲\n乙",文件名关键词：词；提示：低',
    "'=c.png,2,未检测,未检测,待人工确认,,,,,,,,,",
  ]);
});

it("copies designs by group without replacing one, and counts those that are gone or were changed", async () => {
  // The hash belongs to the first content but the path leads to the second, as if the file had
  // been overwritten after the check.
  const changed = {
    ...checkedImage("检测时的", "y.png", "ready"),
    path: checkedImage("后来的", "y.png", "ready").path,
  };
  // Two designs named a.png meet in one group, so the second must become a(1).png, and "../b" must
  // not climb out of its group folder.
  const items = [
    { ...checkedImage("0", "x.png", "check"), path: join(tempDir(), "gone") },
    changed,
    checkedImage("1", "a.png", "ready"),
    checkedImage("2", "a.png", "ready"),
    checkedImage("2", "../b", "reject"),
  ];
  const params = { outputDir: tempDir(), organizeByGroup: true, scannedAt };

  const result = await request("infringement:export-images", { ...params, items });

  expect(result).toMatchObject({ copied: 3, failed: 2 });
  expect(readTree(result.outputDir)).toEqual({
    "可上架/a.png": "1",
    "可上架/a(1).png": "2",
    "不建议上架/b": "2",
  });
  // With no design copied at all, the request rejects instead of returning counts.
  await expect(request("infringement:export-images", { ...params, items: [changed] })).rejects.toThrow(
    "图片复制失败：图片在检测之后已被修改",
  );
});

it("keeps the rejected designs of a check out of the folder that got the ready ones", async () => {
  const params = { outputDir: tempDir(), organizeByGroup: false, scannedAt };

  await request("infringement:export-images", { ...params, items: [checkedImage("1", "a.png", "ready")] });
  await request("infringement:export-images", { ...params, items: [checkedImage("2", "b.png", "reject")] });

  // Both exports share one scannedAt and so one folder name; the second has to take a new folder,
  // marked (1).
  expect(readTree(params.outputDir)).toEqual({
    "侵权检测图片_2026-03-01-08-05-09/a.png": "1",
    "侵权检测图片_2026-03-01-08-05-09(1)/b.png": "2",
  });
});

it.each([true, false])(
  "makes no second folder when its own is renamed midway, by group: %s",
  async (organizeByGroup) => {
    const outputDir = tempDir();
    const items = ["1", "2", "3"].map((name) => checkedImage(name, `${name}.png`, "ready"));
    // Bound before the spy is installed, since a later lookup would find the mock and call it
    // without end.
    const sha256 = hashService.sha256.bind(hashService);
    // Hashing the second image is the moment for the rename: the first is already copied by then,
    // and the export folder is the only entry in outputDir.
    vi.spyOn(hashService, "sha256").mockImplementation((path) => {
      if (path === items[1]?.path)
        renameSync(join(outputDir, readdirSync(outputDir)[0]!), join(outputDir, "moved"));
      return sha256(path);
    });

    const params = { outputDir, organizeByGroup, scannedAt, items };

    expect(await request("infringement:export-images", params)).toMatchObject({ copied: 1, failed: 2 });
    // Only the moved folder may remain; a copy that created missing folders would bring the old
    // name back.
    expect(readTree(outputDir)).toEqual({ [organizeByGroup ? "moved/可上架/1.png" : "moved/1.png"]: "1" });
  },
);

function checkedImage(content: string, filename: string, group: InfringementExportGroup) {
  // The file on disk is always called "design", so an exported name can only come from the
  // filename field.
  const path = join(writeTree(tempDir(), { design: content }), "design");
  return { path, filename, sha256: hash("sha256", content), group };
}
