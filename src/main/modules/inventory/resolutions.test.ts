import { renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, rowsOf, useLibraryRoot } from "@kit/db";
import { makeImage } from "@kit/images";
import { runTask } from "@kit/tasks";
import { dbService } from "@main/services/db";
import type { SyncResolutions } from "@shared/types";
import { beforeEach, expect, it } from "vitest";
import { SyncTask, syncService } from "./index";

const apply = (choices: Partial<SyncResolutions>) =>
  syncService.applyResolutions({ removeMissing: [], updateMoved: [], registerUnregistered: [], ...choices });

let root: string;
beforeEach(() => {
  root = useLibraryRoot();
});

it("removes and counts only the records whose file is still gone", async () => {
  rmSync(join(root, await archiveDesign({ id: 1 })));
  await archiveDesign({ id: 2 });

  expect(await apply({ removeMissing: [1, 1, 2, 99] })).toMatchObject({ removed: 1 });
  expect(rowsOf(dbService, "images")).toMatchObject([{ id: 2 }]);
  expect(rowsOf(dbService, "placements")).toMatchObject([{ status: "orphan" }, { status: "active" }]);
});

it("removes nothing when the disk gives no answer or was unplugged", async () => {
  openTestDb({ images: [{ id: 1 }] });

  // A link to itself makes every look below it fail, as a faulty disk would.
  symlinkSync("A", join(root, "A"));
  expect(await apply({ removeMissing: [1] })).toMatchObject({ removed: 0 });

  rmSync(root, { recursive: true });
  await expect(apply({ removeMissing: [1] })).rejects.toThrow("图库文件夹不存在");
  expect(rowsOf(dbService, "images")).toHaveLength(1);
});

it("follows a move only while the new path holds the record's content", async () => {
  const paths: string[] = [];
  for (const id of [1, 2, 3, 4]) {
    paths.push(await archiveDesign({ id }));
    renameSync(join(root, paths.at(-1)!), join(root, `${id}.png`));
  }
  await runTask(new SyncTask());
  renameSync(join(root, "2.png"), join(root, paths[1]!));
  writeFileSync(join(root, "3.png"), "another design");

  expect(await apply({ updateMoved: [1, 1, 2, 3, 99] })).toMatchObject({ updated: 1 });
  expect(rowsOf(dbService, "images").map((row) => row.file_path)).toEqual(["1.png", ...paths.slice(1)]);
});

it.each([
  ["item code", "A_T_DOG_000005"],
  ["number, where one name leaves out the code of its group", "A_T_000005"],
])("leaves to the older of two files their common %s", async (_common, newerName) => {
  openTestDb({ groups: [{ id: 1, name: "狗", code: "DOG" }] });
  const [newer, older] = [`A/T/狗/${newerName}.png`, "A/T/狗/A_T_DOG_000005.jpg"];
  await makeImage(join(root, newer), { seed: 1 });
  // Large, so that it would come second if both were read at once.
  await makeImage(join(root, older), { seed: 2, width: 3000 });
  utimesSync(join(root, older), 1, 1);

  expect(await apply({ registerUnregistered: [newer, older] })).toMatchObject({
    registered: 2,
    renamed: [{ from: newerName, to: "A_T_DOG_000006" }],
  });
  expect(rowsOf(dbService, "images").map((row) => row.file_path)).toEqual([
    older,
    "A/T/狗/A_T_DOG_000006.png",
  ]);
});

it("gives no found file the item code of another", async () => {
  openTestDb({ groups: [{ id: 1, name: "狗", code: "DOG" }] });
  await archiveDesign({ id: 3 });
  const found = [3, 4].map((seq) => `旧电脑/A/T/狗/A_T_DOG_00000${seq}.png`);
  for (const [seed, path] of found.entries()) await makeImage(join(root, path), { seed: 50 + seed });
  await runTask(new SyncTask());

  expect(await apply({ registerUnregistered: found })).toMatchObject({
    renamed: [{ from: "A_T_DOG_000003", to: "A_T_DOG_000005" }],
  });
});

it("registers the original, and not a copy that has its time and comes first", async () => {
  openTestDb({ groups: [{ id: 1, name: "狗", code: "DOG" }] });
  const [copy, original] = ["2024/狗/A_T_DOG_000005.png", "A/T/狗/A_T_DOG_000005.png"];
  for (const path of [copy, original]) {
    await makeImage(join(root, path));
    utimesSync(join(root, path), 1, 1);
  }

  expect(await apply({ registerUnregistered: [copy, original] })).toMatchObject({
    renamed: [],
    failed: [{ item: copy }],
  });
});
