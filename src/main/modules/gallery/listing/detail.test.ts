import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { archiveDesign } from "@kit/archive";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { loggedMessages } from "@kit/log";
import { expect, it } from "vitest";
import * as gallery from "../repository";

it("gathers names, labels, placements and the newest 100 changes, also without a library root", async () => {
  const changes = Array.from({ length: 150 }, (_, index) => ({
    image_id: 1,
    summary: `${index}`,
    created_at: index === 0 ? "2026-02-01 00:00:00" : "2026-01-01 00:00:00",
  }));
  openTestDb({
    groups: [{ id: 1, name: "狗", code: "DOG" }],
    images: [{ id: 1, title: "标题" }],
    placements: [{ image_id: 1, store_id: 2 }, { image_id: 1 }],
    image_labels: [{ image_id: 1, label_id: 7 }],
    image_change_logs: changes,
  });

  const detail = await gallery.ensureDetailProxy(1);

  expect(detail).toMatchObject({
    title: "标题",
    storeName: "店铺1",
    groupName: "狗",
    groupCode: "DOG",
    absolutePath: join("A/T/狗/A_T_DOG_000001.png"),
    proxyPath: "",
    thumbPath: "",
    labels: [{ labelId: 7 }],
    placements: [{ origin: "import" }, { origin: "reuse", storeName: "店铺2" }],
  });
  expect(detail.changeLogs).toHaveLength(100);
  expect(detail.changeLogs.slice(0, 3).map(({ summary }) => summary)).toEqual(["0", "149", "148"]);
  expect(() => gallery.getImageDetail(9)).toThrow(expect.objectContaining({ code: "E_DB_NOT_FOUND" }));
});

it("makes the proxy at the first look and finds it by its path from then on", async () => {
  const root = useLibraryRoot();
  await archiveDesign({ id: 1 });
  const { fileHash, filePath } = gallery.getImageDetail(1);
  const expected = join(root, "_proxy", `${fileHash.slice(0, 16)}.jpg`);

  expect((await gallery.ensureDetailProxy(1)).proxyPath).toBe(expected);
  rmSync(join(root, filePath));
  expect((await gallery.ensureDetailProxy(1)).proxyPath).toBe(expected);
});

it("still answers when the file is damaged", async () => {
  const root = useLibraryRoot();
  writeFileSync(join(root, await archiveDesign({ id: 1 })), "damaged");

  expect(await gallery.ensureDetailProxy(1)).toMatchObject({ id: 1, proxyPath: "" });
  expect(loggedMessages("WARN")).toEqual([expect.stringContaining("代理图生成失败 A_T_000001")]);
});
