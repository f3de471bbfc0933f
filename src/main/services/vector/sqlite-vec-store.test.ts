/*
 * Runs the vector store against a test database, from writing through reading to searching.
 * Vectors are made from an image id or a wanted cosine, so expectations can be computed anew.
 * Refused writes are followed by a read, which shows that the earlier content survived.
 */
import { openTestDb } from "@kit/db";
import { randomVector, vectorAt } from "@kit/vectors";
import { describe, expect, it } from "vitest";
import { cosineSimilarity } from "./similarity";
import { SqliteVecStore } from "./sqlite-vec-store";

const range = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

function openStore(imageIds: number[] = []) {
  const store = new SqliteVecStore(openTestDb());
  store.bulkUpsert(imageIds.map((imageId) => ({ imageId, vec: randomVector(imageId) })));
  return store;
}

describe("writing", () => {
  it("replaces and removes by image id, 0 included", () => {
    const store = openStore([0, 1, 2]);

    store.upsert(0, vectorAt(0.5));
    store.remove(1);
    store.remove(99);

    expect(store.count()).toBe(2);
    expect(Object.fromEntries(store.getMany([2, 1, 0, 99]))).toEqual({
      0: vectorAt(0.5),
      2: randomVector(2),
    });
  });

  it("stores only a vector's own part of a model's batch output", () => {
    const store = openStore();
    const batch = Float32Array.of(...randomVector(1), ...randomVector(2));

    // The view starts 2,048 bytes into a buffer it shares with the first vector, so both its
    // offset and its length must be respected.
    store.upsert(2, batch.subarray(512));

    expect(store.getMany([2]).get(2)).toEqual(randomVector(2));
  });

  it.each([-1, 1.5, Number.NaN, Number.POSITIVE_INFINITY])(
    "refuses the id %s and writes nothing",
    (imageId) => {
      const store = openStore();
      const vec = vectorAt(1);
      const refusal = expect.objectContaining({
        code: "E_PARAM",
        message: `向量写入拒绝：非法 rowid ${imageId}`,
      });

      expect(() => store.upsert(imageId, vec)).toThrow(refusal);
      expect(() => store.remove(imageId)).toThrow(refusal);
      // The ids are all converted before the transaction starts, so the valid 1 is not written
      // either.
      expect(() => store.bulkUpsert([1, imageId].map((id) => ({ imageId: id, vec })))).toThrow(refusal);
      expect(store.count()).toBe(0);
    },
  );

  it("keeps the earlier vector when the new one has the wrong length", () => {
    const store = openStore([1]);

    // The old row is deleted before the insert fails; only the transaction's rollback brings it
    // back.
    expect(() => store.upsert(1, new Float32Array(768))).toThrow("Dimension mismatch");

    expect(store.getMany([1]).get(1)).toEqual(randomVector(1));
  });

  it.each([
    ["few", 600],
    ["most", 3],
  ])(
    "holds exactly the vectors of a replacement in which %s differ, or else the earlier ones",
    async (_, count) => {
      const store = openStore([7, 3, 5]);
      const exported = () =>
        Array.from(store.exportAll(), ({ imageId, embedding }) => [imageId, embedding.readFloatLE()]);
      const before = exported();
      const vec = randomVector(7);
      const wanted = Array.from({ length: count }, (_, index) => ({ imageId: index + 5, vec }));

      // With 601 items the two outdated rows are removed before -1 is refused; with 4, two
      // outdated ones exceed a quarter, so the table is dropped first. Either way the surrounding
      // transaction has to restore the rows.
      const refused = await store.planReplacement([...wanted, { imageId: -1, vec }]);
      expect(() => openTestDb().transaction(refused)).toThrow("非法 rowid");
      expect([exported(), store.searchTopK(vec, 1)]).toMatchObject([before, [{ imageId: 7 }]]);

      // Reversed input still exports in ascending order, since pages are ordered by row id; 600
      // rows take three pages.
      openTestDb().transaction(await store.planReplacement(wanted.toReversed()));
      expect(exported()).toEqual(wanted.map(({ imageId }) => [imageId, vec[0]]));
      expect([store.count(), store.searchTopK(vec, 2).length]).toEqual([count, 2]);
    },
  );
});

describe("reading", () => {
  it("takes more ids than a statement takes parameters", () => {
    expect([...openStore([5, 39_000]).getMany(range(40_000)).keys()]).toEqual([5, 39_000]);
  });

  it("gives every vector once across the slices", async () => {
    const read: number[] = [];
    // Ids are sorted before being cut into slices of 64, hence the ascending result; the last
    // slice, 193 to 200, is empty.
    for await (const slice of openStore(range(150)).readSlices(range(200).reverse()))
      read.push(...slice.keys());

    expect(read).toEqual(range(150));
  });
});

describe("searching", () => {
  it("reports cosines, nearest first", () => {
    const store = openStore();
    store.bulkUpsert([0, -1, 1, 0.8].map((similarity, imageId) => ({ imageId, vec: vectorAt(similarity) })));

    expect(store.searchTopK(vectorAt(1), 3)).toEqual([
      { imageId: 2, similarity: expect.closeTo(1, 5) },
      { imageId: 3, similarity: expect.closeTo(0.8, 5) },
      { imageId: 0, similarity: expect.closeTo(0, 5) },
    ]);
    expect(store.searchTopK(vectorAt(1), 10_000)).toHaveLength(4);
  });

  // Small scopes, and a k above 4,096, are read and compared in full; only 1,500 ids with a k of
  // 60 use the neighbour query.
  it.each([
    { scopeSize: 0, k: 5 },
    { scopeSize: 30, k: 5 },
    { scopeSize: 1500, k: 60 },
    { scopeSize: 1500, k: 5000 },
  ])("finds the best $k within $scopeSize ids as comparing them all would", async ({ scopeSize, k }) => {
    const store = openStore(range(2500));
    const query = randomVector(3);
    // Id 3, the query's own vector, is odd and must not turn up. 1,500 even ids reach 3,000, so
    // 1,250 of them have a vector and count as compared.
    const evenIds = range(scopeSize).map((n) => 2 * n);
    const all = evenIds
      .filter((imageId) => imageId <= 2500)
      .map((imageId) => ({ imageId, similarity: cosineSimilarity(query, randomVector(imageId)) }))
      .sort((a, b) => b.similarity - a.similarity);

    expect(await store.searchWithin(query, evenIds, k)).toEqual({
      hits: all.slice(0, k),
      compared: all.length,
    });
  });
});
