import { openTestDb, rowsOf } from "@kit/db";
import { vectorStore } from "@main/services/vector";
import { describe, expect, it } from "vitest";
import { type IngestImageInput, ingestRepository } from "./index";

function design(seq: number, overrides: Partial<IngestImageInput> = {}): IngestImageInput {
  const name = `A_T_00000${seq}`;
  return {
    storeId: 1,
    categoryId: 1,
    groupId: 1,
    seq,
    name,
    originalFilename: "dog.png",
    filePath: `A/T/组1/${name}.png`,
    hash: `hash-${seq}`,
    width: 40,
    height: 30,
    format: "png",
    sizeBytes: 500,
    ...overrides,
  };
}

describe("archiving an image", () => {
  it("writes the row together with its home placement", () => {
    const db = openTestDb({ groups: [{ id: 1 }] });

    const id = ingestRepository.insertImportedImage(
      design(1, { title: "狗", importedAt: "2026-11-06 08:00:00" }),
    );

    expect(rowsOf(db, "images")).toMatchObject([
      {
        id,
        width: 40,
        title: "狗",
        note: null,
        vector_status: "pending",
        imported_at: "2026-11-06 08:00:00",
      },
    ]);
    expect(rowsOf(db, "placements")).toMatchObject([
      { image_id: id, seq: 1, code: "A_T_000001", origin: "import", status: "active" },
    ]);
  });

  it("places the next image after the newest one was deleted", () => {
    const db = openTestDb({ images: [{ id: 1 }], placements: [{ image_id: 1 }] });
    ingestRepository.deleteImageRecord(1);

    ingestRepository.insertImportedImage(design(2));

    expect(rowsOf(db, "placements")).toMatchObject([
      { image_id: 1, seq: 1, status: "orphan" },
      { image_id: 2, seq: 2, status: "active" },
    ]);
  });

  it("gives the newest image's slot to its replacement, and keeps it when the old file is purged", () => {
    const db = openTestDb({ images: [{ id: 1 }], placements: [{ id: 9, image_id: 1 }] });

    ingestRepository.deleteImageRecord(1);
    const id = ingestRepository.insertImportedImage(design(1));
    ingestRepository.retireImagePlacements(1, "A_T_000001");

    expect(rowsOf(db, "placements")).toMatchObject([
      { id: 9, image_id: id, status: "active", orphaned_at: null },
    ]);
  });

  it("adopts an orphan whose image id an older version gave to another image", () => {
    const db = openTestDb({
      images: [{ id: 5, seq: 5 }],
      placements: [{ image_id: 5, seq: 1, status: "orphan" }],
    });

    const id = ingestRepository.insertImportedImage(design(1));

    expect(rowsOf(db, "placements")).toMatchObject([{ image_id: id, code: "A_T_000001", status: "active" }]);
  });

  it("does not inherit the labels of an image that went with a lost backup", () => {
    const db = openTestDb({ image_labels: [{ image_id: 1 }] });
    db.connection.exec("PRAGMA foreign_keys = OFF; DELETE FROM images; PRAGMA foreign_keys = ON");

    expect(ingestRepository.insertImportedImage(design(1))).toBe(2);
  });

  it("leaves nothing behind when a live image is reused in the slot", () => {
    const db = openTestDb({
      groups: [{ id: 1 }],
      images: [{ id: 42, store_id: 2 }],
      placements: [{ image_id: 42, store_id: 1, group_id: 1, seq: 1 }],
    });
    const before = [rowsOf(db, "images"), rowsOf(db, "placements")];

    expect(() => ingestRepository.insertImportedImage(design(1))).toThrow("已属于一张复用的图");
    expect([rowsOf(db, "images"), rowsOf(db, "placements")]).toEqual(before);
  });
});

it("reserves a deleted image's slots in all stores until its file is purged", () => {
  const db = openTestDb({ images: [{ id: 1 }], placements: [{ image_id: 1 }, { image_id: 1, store_id: 2 }] });
  const vector = new Float32Array(512).fill(1);
  ingestRepository.saveVector(1, vector);

  ingestRepository.deleteImageRecord(1);
  ingestRepository.saveVector(1, vector);
  const orphan = { image_id: 1, status: "orphan", orphaned_at: expect.any(String) };
  expect(rowsOf(db, "placements")).toMatchObject([orphan, orphan]);
  expect(vectorStore.count()).toBe(0);

  ingestRepository.retireImagePlacements(1, "A_T_000001");
  const id = ingestRepository.insertImportedImage(design(1));
  const retired = { image_id: 0, status: "retired" };
  expect(rowsOf(db, "placements")).toMatchObject([
    retired,
    retired,
    { image_id: id, seq: 1, status: "active" },
  ]);
});

it.each([
  ["a code", "DOG", null, null, "狗"],
  ["a code, whatever the folder", "DOG", "花", null, "狗"],
  ["the folder among equal codes", "DOG", "小狗", null, "小狗"],
  ["the number among equal codes", "DOG", null, 7, "小狗"],
  ["the folder for an unknown code", "CAT", "花", null, "花"],
  ["the folder among groups without a code", null, "草", null, "草"],
  ["the folder, whatever its code", null, "狗", null, "狗"],
  ["the deepest folder that is a group's", null, "草/叶/2026", null, "草/叶"],
  ["the number when the folder has its former name", null, "旧名", 8, "草"],
  ["the deleted design's place, when the folder's name went to another group", null, "花", 8, "草"],
  ["the first group without a code", null, null, 1, "花"],
  ["nothing for an unknown code", "CAT", null, null, undefined],
])("resolves a group by %s", (_rule, groupCode, folder, seq, expected) => {
  openTestDb({
    groups: [
      { id: 1, name: "狗", code: "DOG" },
      { id: 2, name: "小狗", code: "DOG" },
      { id: 3, name: "花", code: "" },
      { id: 4, name: "草" },
      { id: 5, name: "草/叶" },
    ],
    placements: [
      { image_id: 1, group_id: 1, seq: 7, status: "orphan" },
      { image_id: 2, group_id: 2, seq: 7 },
      { image_id: 3, group_id: 4, seq: 8, status: "orphan" },
    ],
  });

  expect(ingestRepository.resolveArchiveHierarchy("A", "T", groupCode, folder, seq)?.group.name).toBe(
    expected,
  );
  expect(ingestRepository.resolveArchiveHierarchy("A", "X", groupCode, folder, seq)).toBeUndefined();
});

it("lists every image once across pages, also while the caller writes", () => {
  const ids = Array.from({ length: 1002 }, (_, index) => 2 * index + 1);
  openTestDb({ images: ids.map((id) => ({ id })) });

  const listed = Array.from(ingestRepository.listPendingVectorImages(), ({ id }) => {
    ingestRepository.setVectorStatus(id, "ok");
    return id;
  });

  expect(listed).toEqual(ids);
  expect([...ingestRepository.listPendingVectorImages()]).toEqual([]);
});
