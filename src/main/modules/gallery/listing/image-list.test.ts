import { join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { useRemoteLibrary } from "@kit/remote";
import type { ScopeFacet } from "@shared/types";
import { beforeEach, describe, expect, it } from "vitest";
import * as gallery from "../repository";
import type { ImageQuery } from "./image-filter";

const page = (query: ImageQuery, limit = 10, offset = 0) => gallery.listImages({ ...query, limit, offset });

// Store 2 has image 3 as its number 1, then reuses images 2 and 1. Image 4 has lost its placement.
beforeEach(() => {
  openTestDb({
    groups: [
      { id: 1, code: "DOG" },
      { id: 2, store_id: 2, category_id: 2 },
    ],
    images: [
      {
        id: 1,
        imported_at: "2026-01-01 10:00:00",
        width: 30,
        title: "Été (50%)".normalize("NFD"),
        note: "红色",
      },
      { id: 2, imported_at: "2026-01-02 00:00:00", width: 10, unavailable: 1, product_id: "P-77" },
      {
        id: 3,
        group_id: 2,
        seq: 1,
        imported_at: "2026-01-02 00:00:00",
        width: 20,
        element_desc: "猫🐱咪",
        note: "ポスター".normalize("NFD"),
      },
      { id: 4, imported_at: "2026-01-02 00:00:00", width: 20 },
    ],
    placements: [
      { image_id: 1 },
      { image_id: 2 },
      { image_id: 3 },
      { image_id: 2, group_id: 2, seq: 2, created_at: "2026-02-01 08:00:00" },
      { image_id: 1, group_id: 2, seq: 3 },
      { image_id: 4, group_id: 2, seq: 4, status: "orphan" },
    ],
    image_labels: [
      { image_id: 1, label_id: 7 },
      { image_id: 1, label_id: 8, source: "ai" },
      { image_id: 2, label_id: 7 },
    ],
  });
});

it.each<[ImageQuery, number[]]>([
  [{}, [1, 3, 2, 4]],
  [{ storeId: 1 }, [1, 2]],
  [{ storeId: 2 }, [3, 2, 1]],
  [{ categoryId: 2 }, [3, 2, 1]],
  [{ storeId: 1, groupId: 2 }, []],
  [{ labelIds: [7, 8] }, [1]],
  [{ labelIds: [7, 7] }, [1, 2]],
  [{ labelIds: [7], untagged: true }, []],
  [{ labelIds: [], untagged: true }, [3, 4]],
  [{ unavailable: true }, [2]],
  [{ storeId: 2, unavailable: false }, [3, 1]],
  [{ facetScope: { type: "store", ids: [2, 9] } }, [1, 3, 2]],
  [{ storeId: 2, facetScope: { type: "group", ids: [1] } }, [2, 1]],
  [{ search: " , " }, [1, 3, 2, 4]],
  [{ importedFrom: "2026-01-02 00:00:00" }, [3, 2, 4]],
  [{ importedTo: "2026-01-01 10:00:00" }, [1]],
  [{ sortBy: "width" }, [2, 3, 4, 1]],
  [{ sortBy: "name", sortOrder: "desc" }, [3, 4, 2, 1]],
  [JSON.parse('{ "storeId": 2, "groupId": null, "sortBy": "constructor", "sortOrder": "DESC" }'), [3, 2, 1]],
])("lists %j as %j", async (query, ids) => {
  const { items, total } = await page(query);

  expect(await gallery.listImageIds(query)).toEqual(ids);
  expect({ ids: items.map(({ id }) => id), total }).toEqual({ ids, total: ids.length });
});

it("pages through images of the same second in the order of their ids", async () => {
  const pages = [0, 2, 4].map((offset) => page({ sortBy: "imported_at", sortOrder: "desc" }, 2, offset));

  expect(await Promise.all(pages)).toMatchObject([
    { total: 4, items: [{ id: 4 }, { id: 3 }] },
    { total: 4, items: [{ id: 2 }, { id: 1 }] },
    { total: 4, items: [] },
  ]);
});

describe.each([
  ["alone", ""],
  ["in a pasted list", "、A_T_DOG_000091，A_T_DOG_000092,A_T_CAT_000001,红色的,x%y,[z"],
])("a keyword %s", (_, others) => {
  it.each([
    ["dog", [1, 2, 4]],
    [" A_T_DOG_000002 , 红色", [1, 2]],
    ["P-77、红色", [1, 2]],
    ["P-77，红色", [1, 2]],
    ["p-77", [2]],
    ["DESIGN-3.png", [3]],
    ["猫_咪", []],
    ["%", [1]],
    ["É%0", []],
    ["(50", [1]],
    ["été", [1]],
    ["ポ", [3]],
    ["design-.", []],
    ["000001_design", []],
  ])("%j finds %j", async (keyword, ids) => {
    expect(await gallery.listImageIds({ search: keyword + others })).toEqual(ids);
  });

  it("the code that reuse gave an image finds it, but not in another store or after its end", async () => {
    const search = `B_T_000002,B_T_000004${others}`;
    const scopes = [{}, { storeId: 2 }, { storeId: 1 }];

    expect(await Promise.all(scopes.map((scope) => gallery.listImageIds({ ...scope, search })))).toEqual([
      [2],
      [2],
      [],
    ]);
  });
});

it("takes more keywords than one SQL expression can hold", async () => {
  const codes = Array.from({ length: 3000 }, (_, index) => `A_T_DOG_${`${index + 2}`.padStart(6, "0")}`);

  expect(await gallery.listImageIds({ search: codes.join(",") })).toEqual([2, 4]);
});

it("keeps a facet's type out of the statement unless it is one of the three", async () => {
  const facet = (ids: number[]) => ({ facetScope: { type: "1 OR store", ids } as unknown as ScopeFacet });

  await expect(page(facet([1]))).rejects.toMatchObject({
    code: "E_PARAM",
    message: "非法 facetScope：type=1 OR store",
  });
  expect((await page(facet([]))).total).toBe(4);
});

it("shows a reused image under its code in the scope, with the thumbnail of its home", async () => {
  const root = useLibraryRoot();
  const home = { id: 2, seq: 2, thumbPath: join(root, "_thumbnails/A/T/A_T_DOG_000002.webp") };

  expect((await page({ storeId: 2, unavailable: true })).items).toMatchObject([
    { ...home, origin: "reuse", displayCode: "B_T_000002", placementCreatedAt: "2026-02-01 08:00:00" },
  ]);
  expect((await page({ unavailable: true })).items).toMatchObject([
    { ...home, origin: "import", displayCode: "A_T_DOG_000002", placementCreatedAt: null },
  ]);
});

it("builds paths on the host's root, on the local one, or on none", async () => {
  const stored = join("A/T/组1/A_T_DOG_000001.png");
  expect((await page({})).items[0]?.thumbPath).toBe("");
  expect(await gallery.listAbsolutePaths([1])).toEqual([{ id: 1, path: stored }]);

  const root = useLibraryRoot();
  expect(await gallery.listAbsolutePaths([9, 1])).toEqual([
    { id: 9, path: null },
    { id: 1, path: join(root, stored) },
  ]);

  useRemoteLibrary("/host");
  expect((await page({})).items[0]?.thumbPath).toBe(join("/host/_thumbnails/A/T/A_T_DOG_000001.webp"));
});

it("counts labels under the list's other filters", async () => {
  expect(await gallery.listLabelCounts({ storeId: 2 })).toEqual([
    { labelId: 7, count: 2 },
    { labelId: 8, count: 1 },
  ]);
  expect(await gallery.listLabelCounts({ importedFrom: "2026-01-02" })).toEqual([{ labelId: 7, count: 1 }]);
});
