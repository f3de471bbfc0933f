/*
 * Imports packages built on disk into a risk library and checks what gets stored, counted, warned
 * about and undone. A library and two pictures are set up before each test, and previews,
 * roll-backs and exports go through `request`, while the tests of a running import drive the task
 * object themselves. Many tests import the same picture several times, so that records merge into
 * one entry. The order of their imports and roll-backs is therefore part of what they check.
 */
import { readFileSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import { failWrites } from "@kit/failing-db";
import { makeImages } from "@kit/images";
import { addViolation, importPackage, riskEntries, useRiskLibrary } from "@kit/risk";
import { makeRiskPackage, zipFolder } from "@kit/risk-package";
import { request } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { settingsService } from "@main/services/settings";
import { shell } from "@shell/index";
import { beforeEach, expect, it } from "vitest";
import * as riskStore from "../risk-store";
import { RiskPackageImportTask } from "./import-task";
import { discardUnpackedPackages } from "./open";

/**
 * An all-clear. It is spread after the defaults of a record, or before a title and target, so it
 * must not carry a title or picture of its own.
 */
const NEGATIVE = { kind: "negative", verdict: "normal" };

let logo: string;
let cat: string;

// The import asks for the library root before it opens the package, so a library has to be in
// place first.
beforeEach(async () => {
  useRiskLibrary();
  [logo, cat] = (await makeImages(tempDir(), 2)) as [string, string];
});

const preview = (packagePath: string) => request("risk:package-preview", { packagePath });
const rollBack = (batch: { batchId: string }) => request("risk:rollback-batch", batch);
const exportLibrary = async () => (await request("risk:package-export", { outputDir: tempDir() })).outputDir;

it("imports nothing of a package with one bad record", async () => {
  const root = makeRiskPackage([{ picture: logo }, { kind: "image", image: "gone.png" }]);

  // The preview still counts the good record as importable, but `canImport` speaks for the package
  // as a whole.
  expect(await preview(root)).toMatchObject({
    canImport: false,
    summary: { importable: 1, blocked: 1, images: 1, missingImages: 1, warnings: 2 },
  });
  // The import parses the package again instead of relying on a preview, and names the first error
  // it finds. It does so before a batch is recorded, so nothing needs to be undone.
  await expect(importPackage(root)).rejects.toThrow(
    "风险数据包校验未通过：E_IMAGE_MISSING 包内找不到图片：gone.png",
  );
  expect(await riskEntries()).toEqual([]);
});

it("counts all records of a long package, and lists its first ones and those that are blocked", async () => {
  const word = (index: number) => ({ title: `词${index}`, keywords: "a", external_ref: `R${index}` });
  // This stores R1200 as a suspect. The long package brings the same reference with another
  // verdict, which is a conflict and blocks that one record.
  await importPackage(makeRiskPackage([{ ...word(1200), verdict: "suspect" }]));

  const { summary, records } = await preview(
    makeRiskPackage(Array.from({ length: 1500 }, (_, at) => word(at))),
  );

  expect(summary).toMatchObject({ records: 1500, new: 1499, blocked: 1 });
  // The list holds the first 1000 records, 词0 to 词999, and then the blocked one from position
  // 1200. The counts above still cover all 1500.
  expect(records.slice(999).map(({ title }) => title)).toEqual(["词999", "词1200"]);
});

it("does with each record what the preview says, and lets a conflict block only its own", async () => {
  const known = [
    { picture: logo, external_ref: "R1", title: "勾" },
    { title: "词", keywords: "a", external_ref: "R2" },
  ];
  await importPackage(makeRiskPackage(known));
  // In order: a known reference with another verdict, an exact repeat, a known title with another
  // keyword, a known picture under another title, and a new picture.
  const root = makeRiskPackage([
    { ...known[0], verdict: "suspect" },
    known[1]!,
    { title: "词", keywords: "b" },
    { picture: logo, title: "另一个", keywords: "c" },
    { picture: cat },
  ]);

  const { records, canImport } = await preview(root);
  const summary = await importPackage(root);

  // `canImport` stays true beside a blocked record, because a conflict with the library is no
  // error of the package.
  expect([canImport, ...records.map(({ status }) => status)]).toEqual([
    true,
    "blocked",
    "existing",
    "existing",
    "merged",
    "new",
  ]);
  // The five records add up: 1 imported, 1 merged, 2 duplicated and 1 skipped. The new picture is
  // the one that still waits for its embedding.
  expect(summary).toMatchObject({
    imported: 1,
    merged: 1,
    duplicated: 2,
    embeddingPending: 1,
    skipped: [{ line: 1 }],
  });
  // The merge brought in keyword "c" but left the title and verdict of the entry as they were.
  expect(await riskEntries({ search: "R1" })).toMatchObject([
    { title: "勾", verdict: "violation", keywords: ["c"] },
  ]);
  const report = await request("risk:batch-report", { batchId: summary.batchId, outputDir: tempDir() });
  expect(JSON.parse(readFileSync(report.filePath, "utf8"))).toMatchObject({ reportVersion: "1.0", summary });
});

it("makes one entry of two records of one picture, and skips a record that cannot be stored", async () => {
  // The failing write hits the negative sample alone, so the two picture records before it show
  // that one failure does not end the import.
  failWrites("INSERT ON risk_import_batch_items WHEN new.action = 'negative'");

  const summary = await importPackage(
    makeRiskPackage([{ picture: logo }, { picture: logo }, { ...NEGATIVE, title: "负" }]),
  );

  expect(summary).toMatchObject({
    imported: 1,
    merged: 1,
    skipped: [{ title: "负", reason: "database or disk is full" }],
  });
  // One entry came from two records, so the roll-back reports one removal and one merge. The empty
  // list below also shows that the skipped sample left no entry behind.
  expect(await rollBack(summary)).toEqual({ removed: 1, merged: 1 });
  expect(await riskEntries()).toEqual([]);
});

it("links negative samples to later records and to pictures of the library", async () => {
  const { sha256 } = await addViolation(logo);
  // A title that comes later in the same package, the first 12 digits of a picture's hash in
  // capitals, and a target that nobody has. The first works because linking waits until the
  // records have been imported.
  const targets = ["词", sha256!.slice(0, 12).toUpperCase(), "nobody"];
  const samples = targets.map((target) => ({ ...NEGATIVE, title: `不是${target}`, negative_of: target }));

  const { warnings } = await importPackage(makeRiskPackage([...samples, { title: "词", keywords: "a" }]));

  const linked = (await riskEntries({ kind: "negative" })).map(({ negativeOf }) => negativeOf);
  // The shortened hash has become the full one, while the unknown target is kept as it was
  // written.
  expect(linked.sort()).toEqual(["词", sha256, "nobody"].sort());
  expect(warnings).toEqual([expect.stringContaining("W_NEGATIVE_OF_UNKNOWN: 第 3 行")]);
});

it.each(["earlier", "later"])(
  "leaves the other batch's verdict when the %s one is rolled back",
  async (which) => {
    const tool = { title: "工具", source: "thirdparty", verdict: "suspect" };
    const ruling = { title: "判罚", source: "temu", verdict: "violation" };
    const earlier = await importPackage(makeRiskPackage([{ picture: logo, ...tool }]));
    const later = await importPackage(makeRiskPackage([{ picture: logo, ...ruling }]));
    expect(await riskEntries()).toMatchObject([ruling]);
    // Whichever batch goes first, the entry must end up with the ruling of the other one.
    const [first, second, remaining] =
      which === "earlier" ? [earlier, later, ruling] : [later, earlier, tool];

    // Nothing is removed while another batch still stands behind the entry.
    expect(await rollBack(first)).toMatchObject({ removed: 0 });
    expect(await riskEntries()).toMatchObject([
      { ...remaining, mergedRecords: [{ batchId: second.batchId }] },
    ]);

    expect(await rollBack(second)).toMatchObject({ removed: 1 });
    // Rolling back twice is harmless: the second call finds nothing left to remove.
    expect(await rollBack(second)).toMatchObject({ removed: 0 });
    expect(await request("risk:batches", {})).toMatchObject(
      Array(2).fill({ rolledBackAt: expect.any(String) }),
    );
  },
);

it.each([
  ["with a snapshot", "二月"],
  ["as older versions did, without a snapshot", "一月"],
])("keeps an entry that a later package of the same source merged into %s", async (how, title) => {
  const january = await importPackage(makeRiskPackage([{ picture: logo, title: "一月" }]));
  const february = await importPackage(makeRiskPackage([{ picture: logo, title: "二月" }]));
  // The case name decides this: "without" does not occur in "with a snapshot". Dropping the
  // snapshot takes away February's own title, so the entry keeps "一月" once January is rolled back.
  if (how.includes("without")) riskStore.dropSnapshotsByBatch((await riskEntries())[0]!.id, february.batchId);

  await rollBack(january);
  expect(await riskEntries()).toMatchObject([{ title }]);
  // February is now the last batch behind the entry, so the entry goes with it.
  expect(await rollBack(february)).toMatchObject({ removed: 1 });
});

it.each(["violation", "suspect"])("lets a source's later %s overrule its own all-clear", async (verdict) => {
  // The fields of `record` come last, so a title in it would replace "平台".
  const importAsTemu = (record: object) =>
    importPackage(makeRiskPackage([{ picture: logo, title: "平台", ...record }], { source: "temu" }));
  await importPackage(makeRiskPackage([{ picture: logo }]));
  await importAsTemu(NEGATIVE);
  const ruling = await importAsTemu({ verdict });
  expect(await riskEntries()).toMatchObject([{ verdict }]);

  // A newer all-clear that is taken back must bring the ruling back, not the first all-clear.
  await rollBack(await importAsTemu(NEGATIVE));
  expect(await riskEntries()).toMatchObject([{ verdict }]);

  // Without the ruling, the all-clear imported before it counts again, ahead of the first
  // package's verdict from another source.
  await rollBack(ruling);
  expect(await riskEntries()).toMatchObject([{ verdict: "normal" }]);
});

it("turns an entry on again for a platform's new ruling alone, as the preview says, and off with its roll-back", async () => {
  const packageOf = (title: string, source: string) =>
    makeRiskPackage([{ picture: logo, title }], { source });
  const { id } = await addViolation(logo);
  await request("risk:update", { ids: [id], enabled: false });
  // The preview has to come before the import, since afterwards the record would already be known
  // and get another warning.
  const importAndSee = async (root: string) => {
    const [record] = (await preview(root)).records;
    const batch = await importPackage(root);
    return { batch, seen: [record!.warnings.at(-1), (await riskEntries())[0]!.enabled] };
  };

  const tool = await importAndSee(packageOf("工具", "thirdparty"));
  expect(tool.seen).toEqual([expect.stringMatching("仍然停用"), false]);
  const ruling = await importAndSee(packageOf("平台", "temu"));
  expect(ruling.seen).toEqual([expect.stringMatching("重新启用"), true]);
  // The roll-back restores the switch as it was before the ruling, which is off.
  await rollBack(ruling.batch);
  expect(await riskEntries()).toMatchObject([{ enabled: false }]);

  // The same ruling is imported, switched off by hand and imported once more. The repeat is not
  // new, so the user's choice stands.
  await importPackage(packageOf("平台", "temu"));
  await request("risk:update", { ids: [id], enabled: false });
  expect((await importAndSee(packageOf("平台", "temu"))).seen).toEqual([
    expect.stringMatching("仍然停用"),
    false,
  ]);
});

it("copies the pictures of a zip even when the temporary folder lies inside the library's", async () => {
  // The zip is now unpacked to a folder below the library root, so its pictures look as if they
  // were already in the library.
  settingsService.update({ riskLibraryRoot: shell.info.tempDir });
  await importPackage(zipFolder(makeRiskPackage([{ picture: logo }])));
  // This deletes the unpacked folder. An entry that merely pointed into it would lose its picture,
  // and the read below would fail.
  await discardUnpackedPackages();

  const [entry] = await riskEntries();
  expect(readFileSync(entry!.imagePath!)).toEqual(readFileSync(logo));
});

it("exports a package that it can read, whatever the references and verdicts", async () => {
  const pictures = await makeImages(dirname(logo), 5);
  // References become file names, and these are awkward: "a" and "A" clash where case is ignored,
  // ".." is a parent folder, "con" is a reserved name on Windows, and "same" is used again by the
  // second package.
  const references = ["a", "A", "..", "con", "same"];
  await importPackage(
    makeRiskPackage(pictures.map((picture, index) => ({ picture, external_ref: references[index] }))),
  );
  const cleared = { ...NEGATIVE, picture: logo, title: "平台放行" };
  await importPackage(
    makeRiskPackage([{ title: "词", keywords: "a", external_ref: "same" }, cleared], { source: "temu" }),
  );

  const { issues, records } = await preview(await exportLibrary());

  expect(issues).toEqual([]);
  // Lower case makes a clash visible that a case-sensitive disk would hide. Records without a
  // picture drop out through the empty array.
  const names = records.flatMap(({ imageRelative }) => imageRelative?.toLowerCase() ?? []);
  expect(names.sort()).toEqual([
    "_.png",
    "_con.png",
    "a.png",
    "a_1.png",
    expect.stringMatching(/^gravomi-\d-\w{12}\.png$/),
  ]);
});

it("lists a cancelled import, so that what it wrote can be rolled back", async () => {
  const records = Array.from({ length: 9 }, (_, index) => ({ title: `词${index}`, keywords: "a" }));
  const task = new RiskPackageImportTask({ packagePath: makeRiskPackage(records) });

  // The cancellation waits for the first finished record, so that there is something written to
  // roll back.
  await expect(runTask(task, { onProgress: ({ done }, cancel) => done > 0 && cancel() })).rejects.toThrow(
    "已取消",
  );

  const [batch] = await request("risk:batches", {});
  // The total is that of the package, while the imported count must match the entries that were
  // really stored before the stop.
  expect(batch).toMatchObject({ total: 9, imported: (await riskEntries()).length });
  await rollBack(batch!);
  expect(await riskEntries()).toEqual([]);
});

it("lists an import from its first record on, in case it is killed, but rolls none back while it runs", async () => {
  const task = new RiskPackageImportTask({ packagePath: makeRiskPackage([{ title: "词", keywords: "a" }]) });
  let midway: Promise<unknown[]> | undefined;

  await runTask(task, {
    onProgress: ({ done }) => {
      if (done === 0) return;
      // The callback cannot wait, so the list is read directly from the store at this very moment.
      const [batch] = riskStore.listImportBatches();
      // `??=` keeps the first attempt if progress is reported again, and `catch(String)` turns the
      // refusal into text that can be compared.
      midway ??= Promise.all([batch, rollBack(batch!).catch(String)]);
    },
  });

  // The batch was first recorded without outcomes, so the count of 1 reflects what has been
  // written since.
  expect(await midway).toMatchObject([{ imported: 1 }, expect.stringContaining("仍在导入")]);
  expect(await request("risk:batches", {})).toMatchObject([{ imported: 1, rolledBackAt: null }]);
});

it("leaves an entry whose picture is gone out of the export, and names it", async () => {
  await addViolation(cat);
  const lost = await addViolation(logo);
  // The entry remains in the library, but its picture file is gone.
  rmSync(lost.imagePath!);

  const exported = await request("risk:package-export", { outputDir: tempDir() });

  expect(exported).toMatchObject({ records: 1, images: 1, omitted: [lost.title] });
  // Leaving the entry out keeps the export importable, as a record with a missing picture would
  // block the whole package.
  expect(await preview(exported.outputDir)).toMatchObject({ canImport: true, issues: [] });
});
