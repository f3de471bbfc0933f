import { existsSync, readFileSync, renameSync, symlinkSync, truncateSync } from "node:fs";
import { join, normalize } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { makeImage } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, writeTree } from "@kit/tree";
import { dbService } from "@main/services/db";
import { ingestRepository } from "@main/services/ingest";
import { thumbnailService } from "@main/services/thumbnail";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { syncService } from "./index";

const [DOGS, PUPPIES, FLOWERS, GRASS, POP] = [1, 2, 3, 4, 5];

let root: string;
beforeEach(() => {
  root = useLibraryRoot();
  openTestDb({
    groups: [
      { id: DOGS, name: "狗", code: "DOG" },
      { id: PUPPIES, name: "小狗", code: "DOG" },
      { id: FLOWERS, name: "花" },
      { id: GRASS, name: "草" },
      { id: POP, name: "Pop É" },
    ],
  });
});

const register = (...paths: string[]) =>
  syncService.applyResolutions({ removeMissing: [], updateMoved: [], registerUnregistered: paths });
const archivedFiles = () => listFiles(root).filter((file) => !file.startsWith("_thumbnails/"));

async function strayAt(relPath: string, seed = 50): Promise<string> {
  await makeImage(join(root, relPath), { seed });
  return relPath;
}

it("takes a restored design back under its old code", async () => {
  await useTinyModel();
  const path = await archiveDesign({ id: 7, group_id: DOGS });
  ingestRepository.deleteImageRecord(7);

  expect(await register(path)).toEqual({
    removed: 0,
    updated: 0,
    trashed: 0,
    registered: 1,
    renamed: [],
    failed: [],
  });
  expect(rowsOf(dbService, "images")).toMatchObject([
    { id: 8, name: "A_T_DOG_000007", file_path: path, width: 96, format: "png", vector_status: "ok" },
  ]);
  expect(rowsOf(dbService, "placements")).toMatchObject([{ image_id: 8, seq: 7, status: "active" }]);
  expect(listFiles(root)).toEqual(["A/T/狗/A_T_DOG_000007.png", "_thumbnails/A/T/A_T_DOG_000007.webp"]);
  expect(ingestRepository.allocateGroupSeq(1, 1, { id: DOGS, code: "DOG" }, 1)).toBe(8);
});

it("keeps the code of a design at whose place lies another one since files were renamed by hand", async () => {
  const place = await archiveDesign({ id: 3, group_id: DOGS });
  ingestRepository.updateImagePath(3, place.replace("3.png", "2.png"));
  renameSync(join(root, place), join(root, place.replace("3.png", "2.png")));
  const stray = await strayAt("恢复待补录/A/T/狗/A_T_DOG_000002.png");

  expect(await register(stray)).toMatchObject({ registered: 1, renamed: [], failed: [] });
  expect(rowsOf(dbService, "images")).toMatchObject([{}, { name: "A_T_DOG_000002", file_path: stray }]);
});

it.each([
  ["A/T/狗/A_T_DOG_000006-restored-1759000000000-1.PNG", "A/T/狗/A_T_DOG_000006.PNG", DOGS],
  ["恢复待补录/1/A/T/草/A_T_000005.png", "A/T/草/A_T_000005.png", GRASS],
  ["恢复待补录/A/T/小狗/A_T_DOG_000005.png", "A/T/小狗/A_T_DOG_000005.png", PUPPIES],
  ["A/T/草的旧名/A_T_000009.png", "A/T/草/A_T_000009.png", GRASS],
  // As disks of macOS and Windows may spell the folder.
  [`A/T/${"pop É".normalize("NFD")}/A_T_000005.png`, "A/T/Pop É/A_T_000005.png", POP],
])("files %s as %s", async (stray, archived, group_id) => {
  openTestDb({ placements: [{ image_id: 9, group_id: GRASS, seq: 9, status: "orphan" }] });

  await register(await strayAt(stray));

  expect(archivedFiles()).toEqual([archived]);
  expect(rowsOf(dbService, "images")).toMatchObject([{ group_id, file_path: normalize(archived) }]);
});

it("has a picture recognised that it moves to its place", async () => {
  await useTinyModel();
  // Of a long banner the model also looks at the file itself.
  await makeImage(join(root, "恢复待补录/A_T_000005.png"), { width: 2000, height: 100 });

  await register("恢复待补录/A_T_000005.png");

  expect(rowsOf(dbService, "images")).toMatchObject([{ name: "A_T_000005", vector_status: "ok" }]);
});

it("never lets a later import draw the code of a file that was filed in another kind of group", async () => {
  await register(await strayAt("A/T/狗/A_T_000005.png"));

  expect(ingestRepository.allocateGroupSeq(1, 1, { id: FLOWERS, code: null }, 1)).toBe(6);
  expect(ingestRepository.allocateGroupSeq(1, 1, { id: DOGS, code: "DOG" }, 1)).toBe(6);
});

it("keeps the code of a file whose path is its proper one under another spelling", async () => {
  const stray = await strayAt("A/T/dogs/A_T_DOG_000005.png");
  // A link stands in for a file system that ignores letter case.
  symlinkSync("dogs", join(root, "A/T/狗"));

  expect(await register(stray)).toMatchObject({ registered: 1, renamed: [] });
  expect(archivedFiles()).toEqual([stray]);
});

it.each<[string, () => unknown]>([
  ["an archived image", () => archiveDesign({ id: 2, group_id: DOGS })],
  ["an image of a group with the same code", () => archiveDesign({ id: 2, group_id: PUPPIES })],
  ["another file without a record", () => strayAt("A/T/狗/A_T_DOG_000002.png", 51)],
  [
    "a reuse in a group with the same code",
    () =>
      openTestDb({
        images: [{ id: 2, store_id: 2 }],
        placements: [{ image_id: 2, store_id: 1, group_id: PUPPIES, seq: 2 }],
      }),
  ],
])("gives a new number when %s has the old one", async (_holder, occupy) => {
  await occupy();
  ingestRepository.advanceGroupSeq(1, 1, { id: DOGS, code: "DOG" }, 2);
  const holders = readTree(root);
  const stray = await strayAt("恢复待补录/A/T/狗/A_T_DOG_000002.png");
  const bytes = readFileSync(join(root, stray));

  expect(await register(stray)).toMatchObject({
    renamed: [{ from: "A_T_DOG_000002", to: "A_T_DOG_000003" }],
  });
  expect(readFileSync(join(root, "A/T/狗/A_T_DOG_000003.png"))).toEqual(bytes);
  expect(readTree(root)).toMatchObject(holders);
  expect(existsSync(join(root, stray))).toBe(false);
});

it("archives a file once when two requests bring it at the same time", async () => {
  const stray = await strayAt("A/T/狗/A_T_DOG_000005.png");

  const summaries = await Promise.all([register(stray), register(stray)]);

  expect(summaries.flatMap(({ failed }) => failed)).toEqual([
    { item: stray, error: "文件已入库：与 A_T_DOG_000005 是同一张图" },
  ]);
  expect([archivedFiles(), rowsOf(dbService, "images").length]).toEqual([[stray], 1]);
});

it("does not leave a design with the thumbnail of its code's previous holder", async ({ onTestFinished }) => {
  writeTree(join(root, "_thumbnails/A/T"), { "A_T_000005.webp": "previous", "A_T_000005.jpg": "legacy" });
  const generate = vi.spyOn(thumbnailService, "generate").mockRejectedValue(new Error("disk is full"));
  onTestFinished(() => generate.mockRestore());

  expect(await register(await strayAt("A_T_000005.png"))).toMatchObject({ registered: 1 });
  expect(listFiles(root)).toEqual(["A/T/花/A_T_000005.png"]);
});

describe("a refusal changes no file and no record", () => {
  const outside = () => makeImage(join(tempDir(), "A_T_000005.png"));

  it.each<[string, () => Promise<string>, string]>([
    ["an absolute path", outside, "路径非法"],
    ["a path that climbs out", async () => `${"../".repeat(9)}${await outside()}`, "路径非法"],
    [
      "a link that leads out",
      async () => {
        symlinkSync(await outside(), join(root, "A_T_000005.png"));
        return "A_T_000005.png";
      },
      "路径非法",
    ],
    ["a thumbnail", () => strayAt("_thumbnails/A/T/A_T_000005.webp"), "路径非法"],
    ["no file", async () => "A_T_000005.png", "文件不存在"],
    ["no item code", () => strayAt("dog.png"), "命名不符合规范"],
    [
      "half a picture",
      async () => {
        const stray = await strayAt("A_T_000005.png");
        truncateSync(join(root, stray), 300);
        return stray;
      },
      "不完整",
    ],
    ["an unknown group code", () => strayAt("A/T/狗/A_T_CAT_000005.png"), "分组（代号 CAT）"],
    ["a deleted group without a code", () => strayAt("A/T/兔/A_T_000005.png"), "与文件夹同名的分组"],
    [
      "one, whose number another group has given",
      () => strayAt("A/T/兔/A_T_000001.png"),
      "与文件夹同名的分组",
    ],
    ["a copy of an archived design", () => strayAt("A_T_000005.png", 1), "文件已入库"],
    ["an archived file that was edited", () => strayAt("A/T/花/A_T_000001.png"), "路径已登记"],
    [
      "a failing database",
      () => {
        failWrites("INSERT ON seq_counter");
        return strayAt("恢复待补录/A_T_000005.png");
      },
      "disk is full",
    ],
  ])("%s", async (_what, prepare, error) => {
    await archiveDesign({ id: 1, group_id: FLOWERS });
    const item = await prepare();
    const state = () => [readTree(root), rowsOf(dbService, "images"), rowsOf(dbService, "placements")];
    const before = state();

    expect(await register(item)).toMatchObject({ failed: [{ item, error: expect.stringContaining(error) }] });
    expect(state()).toEqual(before);
  });
});
