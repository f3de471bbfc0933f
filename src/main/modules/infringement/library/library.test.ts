/*
 * Checks the risk library mostly from the outside: requests go through the channels against a
 * fresh library folder for each test, and the stored entries, the files on disk or the error texts
 * are compared. Covered are entering pictures and texts, finding pictures after the folder has
 * moved, refusals, the giving of ids and the list filters. Two small rules, the health suggestion
 * and the test for paths inside a folder, are called directly.
 */
import { existsSync, renameSync } from "node:fs";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { makeImage } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { addViolation, check, riskEntries, useRiskLibrary } from "@kit/risk";
import { request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { listFiles } from "@kit/tree";
import { settingsService } from "@main/services/settings";
import type { RiskCategory, RiskListQuery } from "@shared/types";
import { beforeEach, expect, it } from "vitest";
import { isStrictlyInside } from "./risk-images";
import { healthSuggestion } from "./rules";

let root: string;

beforeEach(() => {
  root = useRiskLibrary();
});

/**
 * The default keyword lets a test that cares only about the title pass the rule that a text entry
 * needs one.
 */
const addText = (title: string, keywords = ["词"]) =>
  request("risk:text-create", { title, category: "text", keywords });

it("copies a picture into the library's folder, unless it lies there, and enters it only once", async () => {
  // The name has a leading space, 81 characters and an upper-case extension, to show the trimming,
  // the cut to 80 and the lower-case ending in the copy's name.
  const outside = await makeImage(join(tempDir(), ` ${"猫".repeat(81)}.PNG`));
  const inside = await makeImage(join(root, "own.png"), { seed: 2 });

  // Both requests start before either has finished, so the look-up before the copy may miss the
  // other one. The second look-up must then refuse the later request.
  const attempts = await Promise.allSettled([addViolation(outside), addViolation(outside)]);
  await addViolation(inside);

  // Sorted, because either of the two may win.
  expect(attempts.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  const [copied, kept] = await riskEntries();
  expect(listFiles(root)).toEqual([
    `manual/trademark/${"猫".repeat(80)}_${copied!.sha256!.slice(0, 8)}.png`,
    "own.png",
  ]);
  // The file name serves as the entry's title, while the snapshot keeps null to show that none was
  // entered.
  expect(kept).toMatchObject({
    title: "own",
    imagePath: inside,
    mergedRecords: [{ source: "manual", title: null }],
  });
});

it("finds its pictures after the folder has moved, but takes no namesake for one", async () => {
  // One picture gets copied into the library and one already lies in it; both must be found after
  // the move.
  const designs = [
    await makeImage(join(tempDir(), "外.png")),
    await makeImage(join(root, "自存", "内.png"), { seed: 2 }),
  ];
  for (const path of designs) await addViolation(path);
  await addViolation(await makeImage(join(root, "换.png"), { seed: 3 }));
  const moved = join(tempDir(), "风险图库");
  renameSync(root, moved);
  settingsService.update({ riskLibraryRoot: moved });
  // Same name at the same place but other content, so only the digest can tell it apart.
  await makeImage(join(moved, "换.png"), { seed: 4 });
  await useTinyModel();

  // The one entry without a vector is the one whose picture was swapped.
  expect(await check([designs[0]!])).toMatchObject({ entriesWithoutVector: 1 });
  expect(await request("risk:package-export", { outputDir: tempDir() })).toMatchObject({
    images: 2,
    omitted: ["换"],
  });
  const paths = (await riskEntries()).map(({ imagePath }) => imagePath!);
  expect(paths.map((path) => existsSync(path))).toEqual([true, true, false]);
  expect((await request("infringement:last-summary"))?.items[0]?.findings[0]?.entryImage).toBe(paths[0]);
});

it("refuses bad entries", async () => {
  const imagePath = await makeImage(join(tempDir(), "a.png"));
  await addText("耐克");

  // Blank keywords are dropped before they are counted, and keywords are examined before the
  // title, so the empty title isn't what gets reported.
  await expect(addText("", [" "])).rejects.toThrow("至少需要 1 个关键词");
  await expect(addText(" ")).rejects.toThrow("请填写标题");
  await expect(addText(" 耐克 ")).rejects.toThrow("已存在同名");
  await expect(addViolation(`${imagePath}.gone`)).rejects.toThrow("图片文件不存在");
  // The category becomes a folder name, so a path must not get through.
  await expect(
    request("risk:create", { imagePath, title: "", category: "../.." as RiskCategory }),
  ).rejects.toThrow("类别");

  const { id } = await addViolation(imagePath);
  await expect(addViolation(imagePath)).rejects.toThrow("无需重复录入");
  await request("risk:update", { ids: [id], enabled: false });
  await expect(addViolation(imagePath)).rejects.toThrow("已停用");
});

it("never gives an id twice, nor one that an older version's records still name", async () => {
  // Id 7 survives in a finding only, with no entry behind it. The first new entry must therefore
  // get 8, and the next one 9, although 8 has been deleted by then.
  openTestDb({ infringement_results: [{ file_path: "a", sha256: "a", findings_json: '[{"entryId":7}]' }] });
  const { id } = await addText("甲");
  await request("risk:delete", { ids: [id] });

  expect([id, (await addText("乙")).id]).toEqual([8, 9]);
});

// The list is newest first: 乙 (switched off), 甲, 旧. So offset 1 with limit 1 gives 甲. "IK" finds
// "nike" whatever the letter case, and "%" is an ordinary character, not a wildcard.
it.each<[Partial<RiskListQuery>, string[]]>([
  [{ search: "IK" }, ["甲"]],
  [{ search: "%" }, []],
  [{ enabled: false }, ["乙"]],
  [{ kind: "image", source: "manual" }, ["旧"]],
  [{ limit: 1, offset: 1 }, ["甲"]],
])("lists %j", async (filter, titles) => {
  // Damaged keywords and the old bare snapshot list must not keep an entry from being listed.
  openTestDb({ risk_entries: [{ title: "旧", keywords_json: "{damaged", extra_json: "[]" }] });
  await addText("甲", ["nike"]);
  await request("risk:update", { ids: [(await addText("乙")).id], enabled: false });

  expect((await riskEntries(filter)).map(({ title }) => title)).toEqual(titles);
});

// Hits alone suggest nothing: 100 of them without a judgement give null.
it.each([
  [5, 3, 7, "disable"],
  [6, 2, 2, "demote"],
  [9, 4, 1, "trusted"],
  [4, 0, 4, null],
  [100, 0, 0, null],
])("with %i hits, %i confirmed and %i false suggests %s", (hits, confirmed, falsePositives, suggestion) => {
  expect(healthSuggestion(hits, confirmed, falsePositives)).toBe(suggestion);
});

it("takes neither the root nor its neighbours for its inside", () => {
  // "/library" begins with the same letters as "/lib", and "/lib/../a.png" leads out again, so
  // comparing the start of the text wouldn't do.
  const paths = ["/lib/a.png", "/lib", "/library/a.png", "/lib/../a.png"];

  expect(paths.filter((path) => isStrictlyInside("/lib", path))).toEqual(["/lib/a.png"]);
});
