/*
 * Runs the placement repository against a small test database whose images live in store A, with
 * store B as the target. The precheck tests store vectors of chosen similarity, load a tiny model
 * and read the verdicts, with their reasons where these matter. The reuse tests compare the
 * placement rows and the counters afterwards, because a number that is drawn but not used would
 * show there. A test passes its extra rows to openLibrary, which adds them to the common stock.
 */
import { openTestDb, rowsOf, type TestRows } from "@kit/db";
import { useTinyModel } from "@kit/models";
import { vectorAt } from "@kit/vectors";
import { settingsService } from "@main/services/settings";
import { describe, expect, it } from "vitest";
import { PlacementRepository } from "./repository";

/**
 * Groups 2 and 3 lie in the same store and category and differ in that group 3 has no code, which
 * decides the counter that numbers a reuse.
 */
const TARGET = { storeId: 2, categoryId: 2, groupId: 2 };
const CODELESS_TARGET = { ...TARGET, groupId: 3 };

/** Images 1 to 3 are at home in store A, 11 and 12 in the target store B. */
function openLibrary(more: TestRows = {}) {
  // Two counters are prepared for the target: group 2, with the code DOG, stands at 7, and the row
  // with group_id 0 stands at 12 and serves the group without a code.
  const db = openTestDb({
    categories: [1, 2].map((id) => ({ id, store_id: id })),
    groups: [
      { id: 1, category_id: 1 },
      { id: 2, category_id: 2, code: "DOG" },
      { id: 3, category_id: 2 },
    ],
    images: [1, 2, 3, 11, 12].map((id) => ({ id, group_id: id < 10 ? 1 : 3, vector_status: "ok" })),
    placements: [1, 2, 3, 11, 12].map((id) => ({ image_id: id })),
    seq_counter: [
      { store_id: 2, category_id: 2, group_id: 2, current_seq: 7 },
      { store_id: 2, category_id: 2, group_id: 0, current_seq: 12 },
    ],
  });
  // Adds the test's own rows to the same database, after the five home placements. That is why
  // later tests cut off the first five with slice(5).
  openTestDb(more);
  return { db, repository: new PlacementRepository(db) };
}

/** Each image's similarity to an image that is given 1. */
const vectors = (similarities: Record<number, number>) =>
  Object.entries(similarities).map(([rowid, similarity]) => ({ rowid, embedding: vectorAt(similarity) }));

describe("listByImage", () => {
  it("lists the home, then the reuses by age, and no orphan", () => {
    const { repository } = openLibrary({
      placements: [
        { image_id: 1, store_id: 3, created_at: "2020-02-01 00:00:00" },
        { image_id: 1, group_id: 2, seq: 5, created_at: "2020-01-01 00:00:00" },
        { image_id: 1, store_id: 4, status: "orphan" },
      ],
    });

    // The reuse of January comes before that of February although it was inserted after it, so the
    // order comes from created_at and not from the id.
    expect(repository.listByImage(1)).toMatchObject([
      { code: "A_T_000001", origin: "import" },
      {
        ...TARGET,
        imageId: 1,
        imageName: "A_T_000001",
        seq: 5,
        code: "B_T_DOG_000005",
        origin: "reuse",
        createdAt: "2020-01-01 00:00:00",
        storeName: "店铺2",
        categoryName: "品类2",
        groupName: "组2",
      },
      { code: "C_T_000001" },
    ]);
  });
});

describe("the target", () => {
  it.each([
    [{ storeId: 9 }, "目标店铺不存在"],
    [{ categoryId: 1 }, "目标品类不存在或不属于该店铺"],
    [{ groupId: 1 }, "目标分组不存在或不属于该店铺×品类"],
  ])("with %j is refused, unless no image is given", async (wrong, message) => {
    const { repository } = openLibrary();
    const target = { ...TARGET, ...wrong };
    const refusal = expect.objectContaining({ code: "E_DB_NOT_FOUND", message });

    // The same refusal arrives in two ways: precheck is async and rejects, while reuse is
    // synchronous and throws, hence the wrapping function in the next check.
    await expect(repository.precheck([1], target)).rejects.toEqual(refusal);
    expect(() => repository.reuse([1], target)).toThrow(refusal);
    // An empty list returns before the target is looked up, so even a target that does not exist
    // gives an empty answer.
    expect(await repository.precheck([], target)).toEqual({
      items: [],
      allowedCount: 0,
      blockedCount: 0,
      warnCount: 0,
    });
    expect(repository.reuse([], target)).toEqual({ created: 0, skipped: 0, codes: [] });
  });
});

describe("precheck", () => {
  const judgeFirstImage = async (repository: PlacementRepository) =>
    (await repository.precheck([1], TARGET)).items[0];

  it("judges every id in the order given, against the closest image in the store", async () => {
    const { repository } = openLibrary({
      vec_embeddings: vectors({ 1: 1, 2: 0.6, 3: -1, 11: 0.9, 12: 0.95 }),
    });
    await useTinyModel();

    // Image 3 is given twice and gets two items, so the counts are per entry and not per image.
    // Image 2 is warned about 11 rather than 12: for unit vectors in one plane, 0.6 × 0.9 + 0.8 ×
    // 0.436 is about 0.89, against about 0.82 for 12.
    expect(await repository.precheck([3, 99, 1, 11, 2, 3], TARGET)).toEqual({
      items: [
        { imageId: 3, verdict: "allow" },
        { imageId: 99, verdict: "block", reason: "图片不存在" },
        { imageId: 1, verdict: "block", reason: "A_T_000001：目标店铺内已有高度相似图：B_T_000012（95%）" },
        { imageId: 11, verdict: "block", reason: expect.stringContaining("一店一品") },
        { imageId: 2, verdict: "warn", reason: expect.stringContaining("存在相似图：B_T_000011（89%）") },
        { imageId: 3, verdict: "allow" },
      ],
      allowedCount: 2,
      blockedCount: 3,
      warnCount: 1,
    });
  });

  it("compares with what was reused into the store, and with nothing outside it", async () => {
    const { repository } = openLibrary({ vec_embeddings: vectors({ 1: 1, 2: 0.99 }) });
    await useTinyModel();
    // Image 2 is nearly identical at 0.99, but it lies in store A and in another category, so it
    // is not among the neighbours yet.
    expect(await judgeFirstImage(repository)).toMatchObject({ verdict: "allow" });

    repository.reuse([2], TARGET);

    expect(await judgeFirstImage(repository)).toMatchObject({ verdict: "block" });
  });

  it.each([
    { inStore: 0.93, verdict: "block", reason: "B_T_000011（93%）" },
    { inStore: 0.9, verdict: "warn", reason: "目标范围内已有相似图：A_T_000002（99%）" },
  ])("answers $verdict for $inStore when another store has a closer one in the category", async (given) => {
    // Image 2 shares the target's category from store 3, so it can lead to a warning but not to a
    // block. At 0.93 the image in the store blocks although 2 is closer; at 0.9 it no longer does,
    // and the warning names the closest of all.
    const { repository } = openLibrary({
      placements: [{ image_id: 2, store_id: 3, category_id: 2 }],
      vec_embeddings: vectors({ 1: 1, 2: 0.99, 11: given.inStore }),
    });
    await useTinyModel();

    expect(await judgeFirstImage(repository)).toMatchObject({
      verdict: given.verdict,
      reason: expect.stringContaining(given.reason),
    });
  });

  it("reaches the last image of a large store", async () => {
    // The ids run from 100 to 2199, more than one page of 2000 rows. The match is the last of
    // them, so it is found only if the second page is read too.
    const ids = Array.from({ length: 2100 }, (_, index) => 100 + index);
    const { repository } = openLibrary({
      images: ids.map((id) => ({ id, group_id: 3 })),
      placements: ids.map((id) => ({ image_id: id })),
      vec_embeddings: vectors({ 1: 1, 2199: 1 }),
    });
    await useTinyModel();

    expect((await judgeFirstImage(repository))?.reason).toContain("B_T_002199（100%）");
  });

  it("follows the thresholds of the settings", async () => {
    const { repository } = openLibrary({ vec_embeddings: vectors({ 1: 1, 11: 0.7 }) });
    await useTinyModel();

    // With these values 0.7 lies above the hard threshold of 0.6 and blocks.
    settingsService.update({ thresholdGray: 0.5, thresholdHard: 0.6 });

    expect(await judgeFirstImage(repository)).toMatchObject({ verdict: "block" });
  });

  it("goes by placements alone without a model, and for an image whose vector is stale", async () => {
    const { repository } = openLibrary({
      images: [{ id: 4, group_id: 1, vector_status: "pending" }],
      vec_embeddings: vectors({ 1: 1, 4: 1, 11: 1 }),
    });
    const verdicts = async () =>
      (await repository.precheck([1, 4], TARGET)).items.map((item) => item.verdict);
    // No model is loaded yet, so nothing is compared and the identical image 11 goes unnoticed.
    expect(await verdicts()).toEqual(["allow", "allow"]);

    await useTinyModel();

    // Image 4 has the same vector as 1 and 11, but its status is pending, so it stays out of the
    // comparison and is allowed.
    expect(await verdicts()).toEqual(["block", "allow"]);
  });
});

describe("reuse", () => {
  it.each([
    { target: TARGET, codes: ["B_T_DOG_000008", "B_T_DOG_000009"], counters: [9, 12] },
    { target: CODELESS_TARGET, codes: ["B_T_000013", "B_T_000014"], counters: [7, 14] },
  ])("numbers the images that may go in as $codes", ({ target, codes, counters }) => {
    const { db, repository } = openLibrary();

    // Image 11 is already in the store and 99 does not exist, so both are skipped without leaving
    // a gap in the numbers. The rest keep the order of the request: image 2 gets the first number
    // and image 1 the second.
    expect(repository.reuse([2, 11, 99, 1], target)).toEqual({ created: 2, skipped: 2, codes });

    const reused = {
      store_id: 2,
      category_id: 2,
      group_id: target.groupId,
      origin: "reuse",
      status: "active",
    };
    expect(rowsOf(db, "placements").slice(5)).toMatchObject([
      { ...reused, image_id: 2, image_name: "A_T_000002", code: codes[0] },
      { ...reused, image_id: 1, image_name: "A_T_000001", code: codes[1], seq: Number(codes[1]!.slice(-6)) },
    ]);
    // One counter moves by two and the other stays: 7 to 9 for the group with a code, or 12 to 14
    // for the one without.
    expect(rowsOf(db, "seq_counter").map((row) => row.current_seq)).toEqual(counters);
  });

  it("is not stopped by the orphan of a deleted image whose id an older version gave out again", () => {
    const { db, repository } = openLibrary({
      placements: [
        { image_id: 1, group_id: 2, seq: 7, status: "orphan" },
        { image_id: 99, group_id: 2, seq: 6, status: "orphan" },
      ],
    });

    // Image 1 is placed although an orphan in the store carries its id. The numbers go on from the
    // counter at 7, so the orphan's 7 is not given out again.
    expect(repository.reuse([2, 1], TARGET).codes).toEqual(["B_T_DOG_000008", "B_T_DOG_000009"]);
    // Only the orphan under the id of an image being placed is retired. The one under 99 is left
    // alone, since 99 is not in the request.
    expect(rowsOf(db, "placements").slice(5)).toMatchObject([
      { seq: 7, image_id: 0, status: "retired" },
      { seq: 6, image_id: 99, status: "orphan" },
      { seq: 8, image_id: 2, status: "active" },
      { seq: 9, image_id: 1, status: "active" },
    ]);
  });

  it("uses up no number when every image is skipped, or when one placement fails", () => {
    const { db, repository } = openLibrary({ placements: [{ image_id: 3, store_id: 3, category_id: 2 }] });
    const state = () => [rowsOf(db, "placements"), rowsOf(db, "seq_counter")];
    const before = state();

    // Image 11 fails on the store and image 3 on the category, which it already has through store
    // 3.
    expect(repository.reuse([11, 3], TARGET)).toEqual({ created: 0, skipped: 2, codes: [] });
    // Both entries of image 1 pass the check, as neither is placed at that time. The second insert
    // then fails, and the transaction takes back the first two rows and the counter with them.
    expect(() => repository.reuse([2, 1, 1], TARGET)).toThrow("UNIQUE constraint failed");

    expect(state()).toEqual(before);
  });
});
