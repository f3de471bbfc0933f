import { existsSync } from "node:fs";
import { copyFile, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { openTestDb } from "@kit/db";
import { makeImage } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { request } from "@kit/shell";
import { taskEnd } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import { registerImportIpc } from "@main/modules/import";
import { sweepStaleTempArtifacts } from "@main/services/staging";
import { beforeEach, expect, it } from "vitest";
import { dedupeService, registerDedupeIpc } from "./index";

const NO_RESULT = "没有可导出的去重结果，请先运行去重";

let folder: string;
let outputDir: string;

beforeEach(async () => {
  openTestDb();
  await useTinyModel();
  registerDedupeIpc();
  afterTest(() => dedupeService.clearResult());
  [folder, outputDir] = [tempDir(), tempDir()];
  await copyFile(await makeImage(join(folder, "a,1.png")), join(folder, "b.png"));
  await writeFile(join(folder, "broken.png"), "no picture");
  await makeImage(join(folder, "小狗.png"), { seed: 2, width: 100, height: 50 });
});

async function run(source = folder) {
  await taskEnd((await request("dedupe:run", { folder: source, mode: "self" })).taskId);
  return (await request("dedupe:result-v2"))!;
}

it("exports what was not excluded, group members included, over files of the same name", async () => {
  const { scannedAt } = await run();
  await writeFile(join(outputDir, "b.png"), "an earlier export");

  const reply = await request("dedupe:export", { outputDir, exclude: ["a,1.png"], scannedAt });

  expect(reply).toEqual({ exported: 2, files: ["小狗.png", "b.png"], outputDir });
  expect((await readdir(outputDir)).sort()).toEqual(["b.png", "小狗.png"]);
  expect(await readFile(join(outputDir, "b.png"))).toEqual(await readFile(join(folder, "b.png")));
});

it("replaces no original when a carried batch is exported to where it came from", async () => {
  registerImportIpc();
  const stage = async (...filePaths: string[]) =>
    (await request("import:stage-files", { filePaths })).stageDir;
  const namesake = await makeImage(join(outputDir, "小狗.png"), { seed: 3 });
  const edited = await makeImage(join(outputDir, "猫.png"), { seed: 4 });
  const first = await stage(join(folder, "小狗.png"), namesake, edited);
  await run(await stage(join(first, "小狗.png"), join(first, "猫.png")));
  await writeFile(edited, "edited during the review");
  const originals = () => Promise.all([readFile(namesake), readFile(edited)]);
  const before = await originals();

  const { files } = await request("dedupe:export", { outputDir, exclude: [] });

  expect([files.toSorted(), await originals()]).toEqual([["小狗_2.png", "猫.png"], before]);
  expect(await readFile(join(outputDir, "小狗_2.png"))).toEqual(await readFile(join(folder, "小狗.png")));
});

it("fails an export whose source has gone, instead of leaving the design out", async () => {
  await run();
  await rm(join(folder, "b.png"));

  await expect(request("dedupe:export", { outputDir, exclude: [] })).rejects.toThrow();
});

it("exports a result that is under review, whoever has run another check since", async () => {
  const { scannedAt } = await run();
  const other = tempDir();
  await makeImage(join(other, "another.png"));
  const latest = await run(other);

  const { files } = await request("dedupe:export", { outputDir, exclude: ["b.png"], scannedAt });
  const { rows } = await request("dedupe:export-details", { outputDir, scannedAt });

  expect([files, rows]).toEqual([["小狗.png", "a,1.png"], 4]);
  expect(await request("dedupe:result-v2")).toEqual(latest);
  expect(await request("dedupe:result-v2", { scannedAt })).toMatchObject({ scannedAt, total: 4 });
});

it("refuses both exports for a result that was cleared", async () => {
  const { scannedAt } = await run();
  await run();
  await request("dedupe:clear-result", { scannedAt });

  await expect(request("dedupe:export", { outputDir, exclude: [], scannedAt })).rejects.toThrow(NO_RESULT);
  await expect(request("dedupe:export-details", { outputDir, scannedAt })).rejects.toThrow(NO_RESULT);
  await request("dedupe:clear-result");
  await expect(request("dedupe:export", { outputDir, exclude: [] })).rejects.toThrow(NO_RESULT);
  expect([await request("dedupe:result"), await readdir(outputDir)]).toEqual([null, []]);
});

it("clears the named result and no other", async () => {
  const [earlier, latest] = [await run(), await run()];

  await request("dedupe:clear-result", { scannedAt: latest.scannedAt });

  expect(await request("dedupe:result-v2")).toBeNull();
  expect(await request("dedupe:result-v2", { scannedAt: earlier.scannedAt })).toEqual(earlier);
});

it("writes the details with the reviewer's decisions", async () => {
  const { failed } = await run();
  const decisions = { "dg-exact-0": { "exact-0-1": "EXCLUDE" } } as const;

  const { filePath, rows } = await request("dedupe:export-details", { outputDir, decisions });

  expect([basename(filePath), rows]).toEqual([expect.stringMatching(/^去重明细_\d{4}(-\d\d){5}\.csv$/), 4]);
  expect((await readFile(filePath, "utf8")).split("\r\n")).toEqual([
    "\uFEFF组ID,重复类型,文件,相似度,推荐,状态,对方店铺,对方品类,对方文件,备注",
    'dg-exact-0,EXACT,"a,1.png",100.0%,推荐保留,PENDING,,,,SHA-256 完全相同',
    "dg-exact-0,EXACT,b.png,100.0%,,EXCLUDE,,,,SHA-256 完全相同",
    ",可用,小狗.png,,,,,,,",
    `,无法比对,broken.png,,,,,,,${failed[0]!.error}`,
  ]);
});

it("keeps the staged files of a held result and of a carried batch from the sweeper", async () => {
  registerImportIpc();
  const filePaths = [join(folder, "b.png")];
  const reviewed = (await request("import:stage-files", { filePaths })).stageDir;
  const carried = (await request("import:stage-files", { filePaths, hold: true })).stageDir;
  const survivors = async () => {
    await sweepStaleTempArtifacts(-1000);
    return [reviewed, carried].filter((dir) => existsSync(dir));
  };

  await run(reviewed);
  expect(await survivors()).toEqual([reviewed, carried]);
  await request("dedupe:clear-result");
  expect(await survivors()).toEqual([carried]);
});

it("renders thumbnails of the files that can be decoded", async () => {
  const [good, broken] = [join(folder, "小狗.png"), join(folder, "broken.png")];

  const thumbs = await request("dedupe:thumb-batch", { paths: [broken, join(folder, "gone.png"), good] });

  expect(Object.keys(thumbs)).toEqual([good]);
  const webp = Buffer.from(thumbs[good]!.replace("data:image/webp;base64,", ""), "base64");
  expect(await sharp(webp).metadata()).toMatchObject({ format: "webp", width: 320, height: 160 });
  await expect(request("dedupe:thumb", { path: broken })).rejects.toMatchObject({ code: "E_FS_NOT_FOUND" });
});
