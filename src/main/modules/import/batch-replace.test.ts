import { copyFileSync, existsSync, readFileSync, renameSync, rmSync, truncateSync } from "node:fs";
import { basename, join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { makeImage } from "@kit/images";
import { lockFile } from "@kit/locked-file";
import { loggedMessages } from "@kit/log";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, systemError, writeTree } from "@kit/tree";
import { dbService } from "@main/services/db";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import { trashBucketName } from "@main/services/library";
import { TaskCancelledError } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { emptySummary } from "./rules";
import { ImportTask } from "./task";

const OLD = "A/T/狗/A_T_DOG_000001.png";
const THUMBNAIL = "_thumbnails/A/T/A_T_DOG_000001.webp";
const BUCKET = `_trash/${trashBucketName("replace")}`;

let root: string;
let folder: string;
let progress: (string | undefined)[];

beforeEach(async () => {
  openTestDb({ groups: [{ id: 1, name: "狗", code: "DOG" }] });
  root = writeTree(useLibraryRoot(), { [THUMBNAIL]: "old thumbnail" });
  folder = tempDir();
  await archiveDesign({ id: 1, title: "旧标题" });
});

function runReplace(cancelAfter?: number) {
  progress = [];
  return runTask(new ImportTask({ folder, storeId: 0, categoryId: 0, groupId: 0, batchReplace: true }), {
    onProgress({ done, message }, cancel) {
      if (done > 0) progress.push(message);
      if (done === cancelAfter) cancel();
    },
  });
}

const offer = (filename: string, seed = 50, height = 96) =>
  makeImage(join(folder, filename), { seed, height });
const bytesOf = (relPath: string) => readFileSync(join(root, relPath));
const sidecarOf = (filename: string) => JSON.parse(String(bytesOf(`${BUCKET}/${filename}.meta.json`)));

function wholeLibrary() {
  const tables = ["images", "placements", "seq_counter"].map((table) => rowsOf(dbService, table));
  return { tables, files: readTree(root) };
}

it("replaces a design that lies under another's name since files were renamed by hand", async () => {
  const other = await archiveDesign({ id: 2 });
  const [own, others] = [OLD, other].map((path) => join(root, path)) as [string, string];
  const othersBytes = bytesOf(other);
  copyFileSync(own, `${own}~`);
  copyFileSync(others, own);
  copyFileSync(`${own}~`, others);
  rmSync(`${own}~`);
  await offer("A_T_DOG_000001.png");
  expect((await runReplace()).failed).toMatchObject([
    { error: expect.stringContaining("请先做一次「同步盘点」") },
  ]);

  ingestRepository.followFile(1, other);
  expect(await runReplace()).toMatchObject({ replaced: 1, failed: [] });

  expect(bytesOf(OLD)).toEqual(othersBytes);
  expect(rowsOf(dbService, "images")).toMatchObject([
    { id: 2, file_path: OLD },
    { name: "A_T_DOG_000001", file_path: other },
  ]);
});

it("gives the item code to the new picture and moves the old file to the trash", async () => {
  const oldBytes = bytesOf(OLD);
  const source = await offer("A_T_DOG_000001.JPG");
  dbService.connection.exec("UPDATE groups SET name = '小狗'");

  const summary = await runReplace();

  const file = "A/T/小狗/A_T_DOG_000001.jpg";
  expect(summary).toEqual({
    ...emptySummary(),
    total: 1,
    replaced: 1,
    vectorPending: 1,
    importedNames: ["A_T_DOG_000001"],
  });
  expect(wholeLibrary().tables).toMatchObject([
    [{ id: 2, file_path: join(file), file_hash: await hashService.sha256(source), title: null }],
    [{ id: 1, image_id: 2, status: "active" }],
    [{ current_seq: 1 }],
  ]);
  const trashed = `${BUCKET}/${basename(OLD)}`;
  expect(listFiles(root)).toEqual([file, THUMBNAIL, trashed, `${trashed}.meta.json`]);
  expect([bytesOf(file), bytesOf(trashed)]).toEqual([readFileSync(source), oldBytes]);
  expect(sidecarOf(basename(OLD))).toMatchObject({ kind: "replace", originalRelPath: join(OLD), imageId: 1 });
  expect(String(bytesOf(THUMBNAIL))).toContain("WEBP");
});

it("refuses a number that would leave the group's later designs none", async () => {
  const before = wholeLibrary();
  await offer("A_T_DOG_999999.png");

  const [failure] = (await runReplace()).failed;

  expect(failure?.error).toContain("序号 999999 太大");
  expect(wholeLibrary()).toEqual(before);
});

it("adds a free number, saves the unregistered file at its path, and lets later imports count on", async () => {
  writeTree(root, { "A/T/狗/A_T_DOG_000005.png": "restored" });
  await offer("A_T_DOG_000005.png");

  expect(await runReplace()).toMatchObject({ imported: 1, replaced: 0 });
  expect(String(bytesOf(`${BUCKET}/A_T_DOG_000005.png`))).toBe("restored");
  expect(sidecarOf("A_T_DOG_000005.png")).not.toHaveProperty("imageId");
  expect(rowsOf(dbService, "seq_counter")).toMatchObject([{ current_seq: 5 }]);
});

it("judges each file by what the files before it left", async () => {
  await offer("A_T_DOG_000001.jpg", 50);
  const last = await offer("A_T_DOG_000001.png", 51);
  copyFileSync(last, join(folder, "A_T_DOG_000001.webp"));
  copyFileSync(join(root, OLD), join(folder, "A_T_DOG_000002.png"));

  expect(await runReplace()).toMatchObject({
    replaced: 2,
    imported: 1,
    importedNames: ["A_T_DOG_000001", "A_T_DOG_000001", "A_T_DOG_000002"],
    failed: [{ file: "A_T_DOG_000001.webp", error: "新图与被替换图片内容相同，已跳过" }],
  });
  expect(bytesOf(OLD)).toEqual(readFileSync(last));
});

it("finds the image in whichever of two groups with one code holds it", async () => {
  openTestDb({ groups: [{ id: 2, name: "大狗", code: "DOG" }] });
  await archiveDesign({ id: 2, group_id: 2 });
  await offer("A_T_DOG_000002.png");

  expect(await runReplace()).toMatchObject({ replaced: 1, failed: [] });
});

it("takes a code in small letters for the same one", async () => {
  await offer("a_t_dog_000001.png");

  expect(await runReplace()).toMatchObject({ replaced: 1, importedNames: ["A_T_DOG_000001"] });
});

it("brings a lost file back to its design, which keeps its title", async () => {
  const before = wholeLibrary().tables;
  renameSync(join(root, OLD), join(folder, basename(OLD)));

  expect(await runReplace()).toMatchObject({ imported: 1, replaced: 0, failed: [] });
  expect([bytesOf(OLD), wholeLibrary().tables]).toEqual([readFileSync(join(folder, basename(OLD))), before]);
});

it("names the design behind a code that is a reuse", async () => {
  const category = { store_id: 2, category_id: 2 };
  openTestDb({
    groups: [{ id: 2, ...category, code: "DOG" }],
    placements: [{ image_id: 1, ...category, group_id: 2 }],
  });
  await offer("B_T_DOG_000001.png");

  const error = expect.stringContaining("这个货号复用的是「A_T_DOG_000001」");
  expect(await runReplace()).toMatchObject({ imported: 0, replaced: 0, failed: [{ error }] });
});

it("names the files that it refuses, and changes nothing", async () => {
  openTestDb({ store_category_sizes: [{ width: 100, height: 100 }] });
  await Promise.all([offer("A_T_DOG_000001.png", 50, 192), offer("A_T_DOG_38.png"), offer("B_T_000001.png")]);
  copyFileSync(join(root, OLD), join(folder, "A_T_DOG_000002.png"));
  writeTree(folder, { "A_T_DOG_000003.png": "no picture" });
  const before = wholeLibrary();

  const summary = await runReplace();

  expect(summary).toMatchObject({ total: 5, skippedRatio: 1, skippedDuplicate: 0, importedNames: [] });
  expect(summary.failed.map(({ error }, index) => [progress[index], error])).toEqual([
    ["跳过 A_T_DOG_000001.png", expect.stringContaining("宽高比不符")],
    ["跳过 A_T_DOG_000002.png", "新图与库内其他图片重复，已跳过"],
    ["批量替换 A_T_DOG_000003.png", expect.stringContaining("不是支持的图片格式")],
    ["跳过 A_T_DOG_38.png", expect.stringContaining("货号格式：店铺代号_品类代号_分组代号_6位序号")],
    ["跳过 B_T_000001.png", "图库里没有文件名中的店铺代号、品类代号或分组代号"],
  ]);
  expect(wholeLibrary()).toEqual(before);
});

describe("a replacement that fails", () => {
  const STRAY = "A/T/狗/A_T_DOG_000001.jpg";
  const refuseCommit = () =>
    dbService.connection.exec(`
      CREATE TABLE late (image_id REFERENCES images DEFERRABLE INITIALLY DEFERRED);
      INSERT INTO late VALUES (1)`);

  beforeEach(async () => {
    writeTree(root, { [STRAY]: "restored" });
    await offer(basename(STRAY));
  });

  it.each([
    [
      "the old file is open elsewhere",
      () => lockFile(join(root, OLD)),
      "文件收尾失败：旧图归档失败（文件正被其他程序占用，请关闭那个程序后重试）",
    ],
    [
      "the target cannot be cleared",
      () => lockFile(join(root, STRAY)),
      "目标路径已有未入库文件且归档失败（文件正被其他程序占用，请关闭那个程序后重试），已中止",
    ],
    [
      "the new file cannot be moved in",
      () => lockFile(join(root, ".incoming")),
      "文件收尾失败：文件正被其他程序占用，请关闭那个程序后重试",
    ],
    ["the record is refused", () => failWrites("INSERT ON images"), "database or disk is full"],
    ["the commit is refused", refuseCommit, "FOREIGN KEY constraint failed"],
  ])("leaves records and files as they were when %s", async (_, arrange, error) => {
    arrange();
    const before = wholeLibrary();

    expect(await runReplace()).toMatchObject({ replaced: 0, failed: [{ file: basename(STRAY), error }] });
    expect(wholeLibrary()).toEqual(before);
  });

  it("says where the old file is when it cannot be moved back", async () => {
    lockFile(join(root, ".incoming"), join(root, BUCKET, basename(OLD)));

    const { failed } = await runReplace();

    expect(failed[0]?.error).toContain(`请从回收站恢复：${join(root, BUCKET, basename(OLD))}`);
    expect(String(bytesOf(STRAY))).toBe("restored");
  });
});

it("does not let half a file displace a whole design", async () => {
  truncateSync(await offer(basename(OLD), 50, 900), 200);
  const before = wholeLibrary();

  expect(await runReplace()).toMatchObject({
    replaced: 0,
    failed: [{ error: expect.stringContaining("未入库：图片文件") }],
  });
  expect(wholeLibrary()).toEqual(before);
});

it("does not let the old thumbnail stand for a new picture whose own fails", async () => {
  writeTree(root, { [THUMBNAIL.replace(".webp", ".jpg")]: "older thumbnail" });
  await offer(basename(OLD));
  vi.spyOn(thumbnailService, "write").mockRejectedValueOnce(systemError("ENOSPC"));

  expect(await runReplace()).toMatchObject({ replaced: 1, thumbFailed: 1 });
  expect(listFiles(join(root, "_thumbnails"))).toEqual([]);
});

it("touches nothing outside the library for a stored path that leads out", async () => {
  const outside = writeTree(tempDir(), { "mine.png": "mine" });
  const storedPath = join("..", basename(outside), "mine.png");
  dbService.connection.prepare("UPDATE images SET file_path = ?").run(storedPath);
  await offer(basename(OLD));

  expect(await runReplace()).toMatchObject({ replaced: 1 });
  expect(readTree(outside)).toEqual({ "mine.png": "mine" });
  expect(loggedMessages("WARN")).toEqual([
    `[import] 旧图路径非法/越界，跳过归档（不触碰库外文件）: ${storedPath}`,
  ]);
});

it("ends as cancelled, and keeps the files handled until then", async () => {
  await Promise.all([2, 3, 4].map((seq) => offer(`A_T_DOG_00000${seq}.png`, seq)));

  await expect(runReplace(1)).rejects.toThrow(TaskCancelledError);

  expect(listFiles(root).filter((file) => !file.startsWith("_"))).toEqual([OLD, "A/T/狗/A_T_DOG_000002.png"]);
});

it("starts no second library while the drive is unplugged", async () => {
  await offer(basename(OLD));
  rmSync(root, { recursive: true });

  await expect(runReplace()).rejects.toMatchObject({ code: "E_FS_NOT_FOUND" });
  expect(existsSync(root)).toBe(false);
});
