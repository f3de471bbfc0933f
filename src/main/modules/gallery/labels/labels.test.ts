import { openTestDb, rowsOf } from "@kit/db";
import { expect, it } from "vitest";
import * as gallery from "../repository";

const link = (image_id: number, label_id: number, source = "manual") => ({ image_id, label_id, source });
const pair = (image_id: number, label_id: number) => ({ image_id, label_id });

it("normalises a label's texts, and keeps what an update leaves out", () => {
  openTestDb();
  const { id } = gallery.createLabel({ name: " Dog ", color: " #f00 ", textPrompt: " a dog " });

  expect(gallery.updateLabel({ id, aiEnabled: false })).toMatchObject({
    name: "Dog",
    color: "#f00",
    textPrompt: "a dog",
    aiEnabled: false,
  });
  expect(gallery.updateLabel({ id, color: null, textPrompt: " " })).toMatchObject({
    color: null,
    textPrompt: null,
    aiEnabled: false,
  });
  expect(gallery.createLabel({ name: "dog" })).toMatchObject({ aiEnabled: true, color: null });
});

it.each<[string, string, () => unknown]>([
  ["E_LABEL_NAME_REQUIRED", "标签名称不能为空", () => gallery.createLabel({ name: " " })],
  ["E_LABEL_NAME_REQUIRED", "标签名称不能为空", () => gallery.updateLabel({ id: 1, name: "" })],
  ["E_DUPLICATE_CODE", "标签的名称已存在，请换一个", () => gallery.createLabel({ name: " 标签1" })],
  ["E_DUPLICATE_CODE", "标签的名称已存在，请换一个", () => gallery.updateLabel({ id: 2, name: "标签1" })],
  ["E_DB_NOT_FOUND", "标签不存在", () => gallery.updateLabel({ id: 9, name: "" })],
  ["E_LABEL_MERGE_SELF", "不能合并到自身", () => gallery.mergeLabels(1, 1)],
  ["E_DB_NOT_FOUND", "目标标签不存在", () => gallery.mergeLabels(1, 9)],
])("refuses with %s %s", async (code, message, write) => {
  openTestDb({ labels: [{ id: 1 }, { id: 2 }] });

  await expect((async () => write())()).rejects.toMatchObject({ code, message });
});

it("counts links by source, and in a scope those of the images placed there", async () => {
  openTestDb({
    images: [{ id: 1 }, { id: 2 }],
    placements: [{ image_id: 1 }, { image_id: 2 }, { image_id: 2, store_id: 2 }],
    labels: [{ id: 7 }, { id: 8 }],
    image_labels: [link(1, 7), link(2, 7, "ai")],
  });
  const counts = async (scope?: object) =>
    (await gallery.listLabels(scope)).map((label) => [
      label.imageCount,
      label.manualImageCount,
      label.aiImageCount,
    ]);

  expect(await counts()).toEqual([
    [2, 1, 1],
    [0, 0, 0],
  ]);
  expect(await counts({ storeId: 1 })).toEqual(await counts({}));
  expect(await counts({ storeId: 2 })).toEqual([
    [1, 0, 1],
    [0, 0, 0],
  ]);
});

it("merges links and rejections into the target; what was done by hand on either side stays so", async () => {
  const db = openTestDb({
    image_labels: [
      { ...link(1, 7, "ai"), confidence: 0.8 },
      ...[link(2, 7, "ai"), link(2, 8)],
      ...[link(3, 7), { ...link(3, 8, "ai"), confidence: 0.9 }],
      link(4, 7),
    ],
    label_negative_examples: [pair(4, 8), pair(5, 7)],
  });

  await gallery.mergeLabels(7, 8);

  expect(rowsOf(db, "labels")).toMatchObject([{ id: 8 }]);
  expect([1, 2, 3, 4].flatMap(gallery.getImageLabels)).toMatchObject([
    { labelId: 8, source: "ai", confidence: 0.8 },
    ...Array(3).fill({ labelId: 8, source: "manual", confidence: null }),
  ]);
  expect(rowsOf(db, "label_negative_examples")).toMatchObject([pair(5, 8)]);
});

it.each([
  ["manual", null, [pair(2, 8)]],
  ["ai", 0.812, [pair(2, 7), pair(2, 8)]],
] as const)("sets %s links; only the user's own withdraw a rejection", (source, confidence, rejections) => {
  const db = openTestDb({
    image_labels: [{ ...link(1, 7, "ai"), confidence: 0.5 }],
    label_negative_examples: [pair(2, 7), pair(2, 8)],
  });

  expect(gallery.setImagesLabels([1, 2], [7], source, confidence)).toBe(2);

  expect([1, 2].flatMap(gallery.getImageLabels)).toEqual(
    Array(2).fill({ labelId: 7, name: "标签7", color: null, source, confidence }),
  );
  expect(rowsOf(db, "label_negative_examples")).toMatchObject(rejections);
});

it("changes nothing when one image of a batch is gone", () => {
  const db = openTestDb({ label_negative_examples: [pair(1, 7)] });

  expect(() => gallery.setImagesLabels([1, 99], [7])).toThrow(/FOREIGN KEY/);
  expect(rowsOf(db, "image_labels")).toEqual([]);
  expect(rowsOf(db, "label_negative_examples")).toHaveLength(1);
});

it.each([
  [true, [pair(1, 7)]],
  [false, []],
])("with feedback %s, remembers the removed AI links %j", (feedback, rejections) => {
  const db = openTestDb({ image_labels: [link(1, 7, "ai"), link(1, 8), link(2, 7, "ai")] });

  expect(gallery.removeImagesLabels([1], [7, 8], feedback)).toBe(2);

  expect(rowsOf(db, "image_labels")).toMatchObject([pair(2, 7)]);
  expect(rowsOf(db, "label_negative_examples")).toMatchObject(rejections);
});
