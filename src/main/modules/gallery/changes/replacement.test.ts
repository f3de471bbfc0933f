/*
 * Runs whole replacements on a temporary library with real files and a test database. The setup
 * archives one JPEG design with a vector and two thumbnails, and prepares a PNG as its successor.
 * The first tests follow replacements that succeed, then come vanished drives and a table of
 * refusals and failures after which files, tables and vector count must be as before. The last two
 * cover what cannot be undone or renewed: a stranded old file, and previews or a vector that could
 * not be made.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { fillDiskDuringNextCopy } from "@kit/full-disk";
import { makeImage } from "@kit/images";
import { lockFile } from "@kit/locked-file";
import { loggedMessages } from "@kit/log";
import { useTinyModel } from "@kit/models";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, systemError, writeTree } from "@kit/tree";
import { randomVector } from "@kit/vectors";
import { dbService } from "@main/services/db";
import { embeddingService } from "@main/services/embedding";
import { hashService } from "@main/services/hash";
import { ingestRepository } from "@main/services/ingest";
import { trashBucketName } from "@main/services/library";
import { thumbnailService } from "@main/services/thumbnail";
import { vectorStore } from "@main/services/vector";
import { MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import { beforeEach, describe, expect, it, vi } from "vitest";
import * as gallery from "../repository";

// Keeps the real functions but wraps them in spies, since the exports of an ES module cannot be
// spied on directly.
vi.mock("node:fs/promises", { spy: true });

const OLD_FILE = "A/T/组1/A_T_000001.jpg";
const NEW_FILE = "A/T/组1/A_T_000001.png";
const THUMBNAIL = "_thumbnails/A/T/A_T_000001.webp";
/**
 * The name under which the old file is expected in the trash. A replacement computes its bucket
 * with the same call.
 */
const TRASHED = `_trash/${trashBucketName("replace")}/A_T_000001.jpg`;

let root: string;
let source: string;

beforeEach(async () => {
  root = useLibraryRoot();
  await archiveDesign({ id: 1, format: "jpg", vector_status: "ok" });
  vectorStore.upsert(1, randomVector(1));
  // Two thumbnails of the same design, in the current format and in an older one, show that a
  // replacement renews the first and removes the second.
  writeTree(root, { [THUMBNAIL]: "old", "_thumbnails/A/T/A_T_000001.jpg": "older" });
  // The capital extension is deliberate: the archived path must end in .png, while the change log
  // keeps the name as it was.
  source = await makeImage(join(tempDir(), "新稿.PNG"), { seed: 50, width: 120, height: 80 });
});

const fileNamed = (name: string) => join(writeTree(tempDir(), { [name]: "not a picture" }), name);

/**
 * File contents and table rows are compared in full, but vectors just by their number.
 */
function libraryState() {
  const tables = ["images", "image_change_logs"].map((table) => rowsOf(dbService, table));
  return { files: readTree(root), tables, vectors: vectorStore.count() };
}

it("swaps the file under the same item code, and drops the old vector even without a model", async () => {
  const oldContent = readFileSync(join(root, OLD_FILE));
  // Makes the old picture's proxy, so that the file list below can prove it is gone.
  await gallery.ensureDetailProxy(1);
  const fileHash = await hashService.sha256(source);

  const detail = await gallery.replaceImage(1, source);

  expect(detail).toMatchObject({
    name: "A_T_000001",
    filePath: join(NEW_FILE),
    fileHash,
    width: 120,
    height: 80,
    format: "png",
    vectorStatus: "pending",
    changeLogs: [{ source: "replace", summary: "替换图片：原文件名 design-1.jpg → 新稿.PNG" }],
  });
  expect(vectorStore.count()).toBe(0);
  // The full list also shows what is missing: the old proxy, the older JPEG thumbnail and the
  // incoming folder's copy. The remaining proxy is named by the first 16 characters of the new
  // hash.
  expect(listFiles(root)).toEqual([
    NEW_FILE,
    `_proxy/${fileHash.slice(0, 16)}.jpg`,
    THUMBNAIL,
    TRASHED,
    `${TRASHED}.meta.json`,
  ]);
  expect(readFileSync(join(root, NEW_FILE))).toEqual(readFileSync(source));
  expect(readFileSync(join(root, TRASHED))).toEqual(oldContent);
  // A WebP file carries these letters in its header, so the placeholder text "old" has been
  // overwritten.
  expect(readTree(root)[THUMBNAIL]).toContain("WEBP");
});

it("ends with the later picture's file, record and vector when two replacements overlap", async () => {
  await useTinyModel();
  const later = await makeImage(join(tempDir(), "later.webp"), { seed: 51 });

  // Both calls start at once but run in turn. The second must read the record the first one left,
  // or it would try to move away the JPEG that is already in the trash.
  await Promise.all([gallery.replaceImage(1, source), gallery.replaceImage(1, later)]);

  expect(listFiles(root, "A")).toEqual(["A/T/组1/A_T_000001.webp"]);
  expect(gallery.getImageDetail(1)).toMatchObject({
    fileHash: await hashService.sha256(later),
    vectorStatus: "ok",
  });
  expect(vectorStore.getMany([1]).get(1)).toEqual(await embeddingService.embedFile(later));
});

it("accepts the archived file itself", async () => {
  const content = readFileSync(join(root, OLD_FILE));

  // The source is itself moved to the trash during the swap, so this works because the copy is
  // taken first. Its hash is no duplicate, as the image's own record is left out of that search.
  await gallery.replaceImage(1, join(root, OLD_FILE));

  expect(readFileSync(join(root, OLD_FILE))).toEqual(content);
});

it("restores a design whose whole folder is gone", async () => {
  rmSync(join(root, "A/T"), { recursive: true });

  await gallery.replaceImage(1, source);

  // With no old file to move, not even a trash folder is made.
  expect([listFiles(root, "A"), existsSync(join(root, "_trash"))]).toEqual([[NEW_FILE], false]);
});

it("starts no second library while the drive is unplugged", async () => {
  renameSync(root, join(tempDir(), "unplugged"));

  await expect(gallery.replaceImage(1, source)).rejects.toThrow("图库文件夹不存在");
  expect(existsSync(root)).toBe(false);
});

// In the first case the thumbnail is made and the check at the start of swapIn refuses. In the
// second, making it fails, and examineCopy checks the root before it blames the picture.
it.each([
  ["after", async () => Buffer.from("thumbnail")],
  ["before", () => Promise.reject(systemError("ENOENT"))],
])("puts nothing into the mount point of a drive that goes %s the copy was examined", async (_, render) => {
  const before = rowsOf(dbService, "images");
  vi.spyOn(thumbnailService, "render").mockImplementationOnce(async () => {
    // An empty folder in the place of the root stands for the mount point that an unplugged drive
    // leaves behind.
    rmSync(root, { recursive: true });
    mkdirSync(root);
    return render();
  });

  await expect(gallery.replaceImage(1, source)).rejects.toThrow("磁盘可能没有连接");
  expect([listFiles(root), rowsOf(dbService, "images")]).toEqual([[], before]);
});

describe("leaves files and record as they were", () => {
  it.each<[string, string, () => unknown]>([
    ["the new file is missing", "新图片文件不存在", () => rmSync(source)],
    ["it is a GIF", "不支持的图片格式：gif", () => (source = fileNamed("a.GIF"))],
    ["it has no extension", "不支持的图片格式：未知", () => (source = fileNamed("a"))],
    ["it is too large", "图片超过单张大小上限", () => truncateSync(source, MAX_IMAGE_SIZE_BYTES + 1)],
    ["it is no picture", "不是支持的图片格式", () => (source = fileNamed("a.png"))],
    ...["png", "jpg", "webp"].map((format): [string, string, () => unknown] => [
      `it is half a ${format}`,
      format === "webp" ? "已损坏或不完整" : "没有替换：图片文件",
      async () => {
        // Half of a PNG or JPEG still has a readable header with its size. It passes the first
        // inspection and is refused when the thumbnail is made from the copy.
        source = await makeImage(join(tempDir(), `half.${format}`), { seed: 50, width: 900 });
        truncateSync(source, Math.round(statSync(source).size / 2));
      },
    ]),
    [
      "it is another design",
      "与库内其他图片重复",
      async () => (source = join(root, await archiveDesign({ id: 2 }))),
    ],
    [
      "the stored path leads out",
      "图片记录中的路径非法",
      () => ingestRepository.updateImagePath(1, "../a.jpg"),
    ],
    [
      "another record has the path",
      "已被其他图片占用",
      () => openTestDb({ images: [{ id: 2, file_path: join(NEW_FILE) }] }),
    ],
    [
      "an unrecorded file has the path",
      "请先做一次「同步盘点」",
      () => writeTree(root, { [NEW_FILE]: "stray" }),
    ],
    ["the disk fills during the copy", "ENOSPC", fillDiskDuringNextCopy],
    [
      "the old file is locked",
      "旧图片无法归档，已中止替换：failed（文件正被其他程序占用，请关闭那个程序后重试",
      () => lockFile(join(root, OLD_FILE)),
    ],
    [
      "the copy is locked",
      "替换写盘失败：文件正被其他程序占用，请关闭那个程序后重试",
      () => lockFile(join(root, ".incoming")),
    ],
    [
      "the database fails",
      "替换后更新图库记录失败：database",
      () => failWrites("INSERT ON image_change_logs"),
    ],
  ])("when %s", async (_, message, arrange) => {
    // The snapshot comes after the arrangement, because some arrangements change files or records
    // themselves.
    await arrange();
    const before = libraryState();

    await expect(gallery.replaceImage(1, source)).rejects.toThrow(message);

    expect(libraryState()).toEqual(before);
  });

  // JPEG replaces JPEG here, so the new file sits where the old one belongs. It has to be removed
  // before the old one can return.
  it("when the database fails after the new file took the very same path", async () => {
    const before = libraryState();
    failWrites("UPDATE ON images");

    await expect(
      gallery.replaceImage(1, await makeImage(join(tempDir(), "a.jpg"), { seed: 9 })),
    ).rejects.toThrow();

    expect(libraryState()).toEqual(before);
  });
});

it("says where the old file lies when it cannot be put back", async () => {
  failWrites("UPDATE ON images");
  // The lock is on the file's place in the trash: the old file gets there, but cannot be moved out
  // again when the record fails.
  lockFile(join(root, TRASHED));

  await expect(gallery.replaceImage(1, source)).rejects.toMatchObject({
    code: "E_FS_WRITE",
    message: expect.stringContaining(`旧图未能自动还原，已保留在回收站 ${join(root, TRASHED)}`),
  });
  expect(listFiles(root, "_trash")).toEqual([TRASHED, `${TRASHED}.meta.json`]);
});

it("only warns when no vector and thumbnail can be made, and keeps none of the old picture", async () => {
  await useTinyModel();
  vi.spyOn(embeddingService, "embedFile").mockRejectedValueOnce(new Error("请求超时"));
  vi.spyOn(thumbnailService, "write").mockRejectedValueOnce(systemError("ENOSPC"));

  // The call succeeds all the same. The status stays "pending" because no vector was saved.
  expect(await gallery.replaceImage(1, source)).toMatchObject({ format: "png", vectorStatus: "pending" });

  expect([vectorStore.count(), listFiles(root, "_thumbnails")]).toEqual([0, []]);
  // One warning comes from renewVector and one from renewPreviews.
  expect(loggedMessages("WARN").filter((message) => message.startsWith("[gallery] 替换后"))).toHaveLength(2);
});
