/*
 * Checks edits that leave image files alone against a test database: by hand, from a CSV, and
 * marking as unavailable. Calls go through the gallery's repository, and the results are read back
 * from the tables. The change log is compared as flat lines of image id, source and summary. The
 * last cases make an edit fail partway to show that it is undone as a whole.
 */
import { openTestDb, rowsOf } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { dbService } from "@main/services/db";
import { beforeEach, expect, it } from "vitest";
import * as gallery from "../repository";

const changeLog = () =>
  rowsOf(dbService, "image_change_logs").map((row) => `${row.image_id} ${row.source} ${row.summary}`);

beforeEach(() => {
  openTestDb({ images: [{ id: 1, title: "旧", note: "备注" }, { id: 2 }, { id: 3, unavailable: 1 }] });
});

it("edits the given fields by hand and logs only what differs", () => {
  // Image 99 does not exist and is passed over without an error. Image 2 has no note to clear, so
  // its log line names the title alone.
  gallery.updateMeta({ ids: [1, 99, 2], note: null, title: "新" });
  // Image 3 has no title and the empty text counts as the same, so nothing is stored or logged.
  gallery.updateMeta({ ids: [3], title: "" });

  expect(rowsOf(dbService, "images")).toMatchObject([
    { title: "新", note: null },
    { title: "新", note: null },
    { title: null },
  ]);
  expect(changeLog()).toEqual(["1 manual 标题：旧 → 新；备注：备注 → 空", "2 manual 标题：空 → 新"]);
});

it("fills fields from a CSV without ever clearing one", () => {
  // Codes are trimmed but matched with their case, so a_t_000003 finds nothing. Image 2 is found,
  // but its cells are empty once trimmed, which makes it unchanged.
  const result = gallery.importMetaCsv({
    " A_T_000001 ": { productId: "P1", title: "", note: " 加急 " },
    A_T_000002: { title: "", note: "  " },
    " a_t_000003": { title: "小写" },
  });

  expect(result).toEqual({ updated: 1, unchanged: 1, notFound: ["a_t_000003"] });
  expect(gallery.getImageDetail(1)).toMatchObject({ productId: "P1", title: "旧", note: "加急" });
  expect(changeLog()).toEqual(["1 csv 产品ID：空 → P1；备注：备注 → 加急"]);
});

it("finds an image by the item code of a live reuse too, and counts it once", () => {
  openTestDb({
    placements: [
      { image_id: 1, store_id: 2, code: "B_T_000001" },
      { image_id: 2, store_id: 2, code: "B_T_000002", status: "orphan" },
      { image_id: 2, store_id: 3, code: "C_T_000001" },
      { image_id: 3, store_id: 3, code: "C_T_000001" },
    ],
  });

  const result = gallery.importMetaCsv({
    " B_T_000001": { title: "新" },
    A_T_000001: { productId: "P1" },
    B_T_000002: { title: "已删除的图" },
    C_T_000001: { title: "两张图" },
  });

  // Two entries reach image 1, by its reused code and by its own. The orphaned reuse names no
  // image, and the code shared by images 2 and 3 names neither.
  expect(result).toEqual({ updated: 1, unchanged: 0, notFound: ["B_T_000002", "C_T_000001"] });
  expect(changeLog()).toEqual(["1 csv 标题：旧 → 新", "1 csv 产品ID：空 → P1"]);
});

it("logs every marking, also of an image that is marked already", () => {
  gallery.setUnavailable([3, 1], true);
  gallery.setUnavailable([3], false);

  expect(rowsOf(dbService, "images").map((image) => image.unavailable)).toEqual([1, 0, 0]);
  expect(changeLog()).toEqual(["3 manual 标记下架", "1 manual 标记下架", "3 manual 恢复上架"]);
});

it.each<[string, () => unknown]>([
  ["disk is full", () => gallery.updateMeta({ ids: [1, 2], title: "新" })],
  ["disk is full", () => gallery.importMetaCsv({ A_T_000001: { title: "新" }, A_T_000002: { title: "新" } })],
  ["disk is full", () => gallery.setUnavailable([1, 2], true)],
  ["图片不存在", () => gallery.setUnavailable([1, 99], true)],
])("changes no image when a later one fails with %s (%#)", (message, edit) => {
  const before = rowsOf(dbService, "images");
  // Image 1 has been changed by then, so a rollback must restore it. The case with image 99 fails
  // earlier: one changed row is fewer than two ids.
  failWrites("INSERT ON image_change_logs WHEN new.image_id = 2");

  expect(edit).toThrow(message);
  expect(rowsOf(dbService, "images")).toEqual(before);
  expect(changeLog()).toEqual([]);
});
