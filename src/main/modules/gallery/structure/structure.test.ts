import { openTestDb, rowsOf } from "@kit/db";
import { failWrites } from "@kit/failing-db";
import { describe, expect, it } from "vitest";
import * as gallery from "../repository";
import { nextCodeCandidate } from "../rules";

const BLEED = { top: 1, right: 2, bottom: 3, left: 4, mode: "extend" } as const;
const failure = (code: string, message: string) => expect.objectContaining({ code, message });

describe("codes", () => {
  it("picks single letters, then pairs, and runs out after 702", () => {
    const codes: string[] = [];
    while (codes.length < 702) codes.push(nextCodeCandidate(codes));

    expect([0, 25, 26, 27, 52, 701].map((index) => codes[index])).toEqual(["A", "Z", "AA", "AB", "BA", "ZZ"]);
    expect(() => nextCodeCandidate(codes)).toThrow(expect.objectContaining({ code: "E_CODE_EXHAUSTED" }));
  });

  it("picks a category's code among those of its own store", () => {
    openTestDb({ stores: [{ id: 1 }, { id: 2 }], categories: [{ store_id: 1, code: "A" }] });

    expect(gallery.createStore({ name: "店", code: "  " }).code).toBe("C");
    expect(gallery.createCategory({ storeId: 1, name: "杯" }).code).toBe("B");
    expect(gallery.createCategory({ storeId: 2, name: "杯" }).code).toBe("A");
  });

  it.each([
    [" dog ", "DOG"],
    ["DEMO", "DEMO"],
    ["con", "CON"],
    ["v1", "V1"],
    ["  ", null],
  ])("stores the group code %j as %j", (code, stored) => {
    openTestDb({ categories: [{ id: 1 }] });

    expect(gallery.createGroup({ storeId: 1, categoryId: 1, name: "狗", code }).code).toBe(stored);
  });

  it.each(["../X", "A:B", "2DOG", "狗"])("refuses the group code %j", (code) => {
    const db = openTestDb({ categories: [{ id: 1 }] });

    expect(() => gallery.createGroup({ storeId: 1, categoryId: 1, name: "狗", code })).toThrow(
      expect.objectContaining({ code: "E_PARAM" }),
    );
    expect(rowsOf(db, "groups")).toEqual([]);
  });

  it.each<[string, () => unknown]>([
    ["店铺", () => gallery.updateStore({ id: 1, name: "新", code: "M" })],
    ["店铺", () => gallery.updateStore({ id: 1, name: "新", code: "" })],
    ["品类", () => gallery.updateCategory({ id: 1, name: "新", code: "M" })],
    ["分组", () => gallery.updateGroup({ id: 1, name: "新", code: null })],
    ["分组", () => gallery.updateGroup({ id: 2, name: "新", code: "NEW" })],
  ])("never changes a code (%s, %#)", (entity, update) => {
    const db = openTestDb({ groups: [{ id: 1, code: "BK" }, { id: 2 }] });

    expect(update).toThrow(failure("E_PARAM", `${entity}代号创建后不可修改`));
    expect(["stores", "categories", "groups"].flatMap((table) => rowsOf(db, table))).not.toContainEqual(
      expect.objectContaining({ name: "新" }),
    );
  });

  it.each<[string, () => unknown]>([
    ["店铺的代号", () => gallery.createStore({ name: "店", code: "a" })],
    ["该店铺下品类的代号", () => gallery.createCategory({ storeId: 1, name: "杯", code: "T" })],
    ["该店铺×品类下分组的名称", () => gallery.createGroup({ storeId: 1, categoryId: 1, name: "组1" })],
    ["该店铺×品类下分组的名称", () => gallery.updateGroup({ id: 2, name: "组1" })],
  ])("tells that %s is taken", (what, write) => {
    openTestDb({ groups: [{ id: 1 }, { id: 2 }] });

    expect(write).toThrow(failure("E_DUPLICATE_CODE", `${what}已存在，请换一个`));
  });

  it("refuses a store whose folder Windows could not hold", () => {
    openTestDb();

    expect(() => gallery.createStore({ name: "店", code: "nul" })).toThrow("NUL 是 Windows 保留的名称");
  });
});

it("keeps absent fields in an update and clears null or blank ones", () => {
  openTestDb({ stores: [{ id: 1, code: "L", name: "旧", logo_path: "_covers/a.png", remark: "备注" }] });

  expect(gallery.updateStore({ id: 1, code: " l " })).toMatchObject({
    name: "旧",
    logoPath: "_covers/a.png",
    remark: "备注",
  });
  expect(gallery.updateStore({ id: 1, name: " 新 ", logoPath: null, remark: " " })).toMatchObject({
    name: " 新 ",
    logoPath: null,
    remark: null,
  });
  expect(() => gallery.updateStore({ id: 9, code: "X" })).toThrow(failure("E_DB_NOT_FOUND", "店铺不存在"));
});

it("counts live images where they are placed, reuse included", async () => {
  openTestDb({
    stores: [{ id: 1, code: "Z" }, { id: 2 }, { id: 3 }],
    groups: [{ id: 1 }, { id: 2, store_id: 2 }],
    images: [{ id: 1 }, { id: 2 }],
    placements: [
      { image_id: 1 },
      { image_id: 2 },
      { image_id: 1, store_id: 2 },
      { image_id: 2, store_id: 2, status: "orphan" },
      { image_id: 99, store_id: 2, seq: 99 },
    ],
  });

  expect((await gallery.listStores()).map(({ code, imageCount }) => [code, imageCount])).toEqual([
    ["B", 1],
    ["C", 0],
    ["Z", 2],
  ]);
  expect(await gallery.listCategories(2)).toMatchObject([{ storeId: 2, imageCount: 1, width: null }]);
  expect(await gallery.listGroups(1, 1)).toMatchObject([{ id: 1, imageCount: 2 }]);
});

describe("a group's name", () => {
  it.each([
    [".NET", "图库保留的名称"],
    ["_trash", "图库保留的名称"],
    ["..", "图库保留的名称"],
    ["狗/.私藏", "图库保留的名称"],
    ["新品?", "名称不能包含"],
    ["Vol.", "不能以句点"],
    ["con", "系统保留的名称"],
    ["新".repeat(90), "名称太长"],
  ])("cannot be %s on any system", (name, reason) => {
    openTestDb({ groups: [{ id: 1 }] });

    expect(() => gallery.createGroup({ storeId: 1, categoryId: 1, name })).toThrow(reason);
    expect(() => gallery.updateGroup({ id: 1, name })).toThrow(reason);
  });

  it("may stay what an older version allowed", () => {
    openTestDb({ groups: [{ id: 1, name: ".NET" }] });
    expect(gallery.updateGroup({ id: 1, name: ".NET", remark: "旧" }).remark).toBe("旧");
  });
});

describe("size presets", () => {
  const delivery = { bleed: BLEED, deliverRatio: { w: 3, h: 4 }, deliverFormat: "png" } as const;
  const preset = { width: 30, height: 40, ...delivery };

  it.each([
    ["no bleed keeps the stored one", { width: 60, height: 80 }, { width: 60, height: 80, ...delivery }],
    [
      "a bleed without delivery rules clears them",
      { width: 30, height: 40, bleed: { ...BLEED, top: 9 } },
      { ...preset, bleed: { ...BLEED, top: 9 }, deliverRatio: null, deliverFormat: null },
    ],
    ["no whole size writes nothing", { width: 0, height: 80, bleed: { ...BLEED, top: 9 } }, preset],
  ])("saving with %s", async (_, edit, expected) => {
    openTestDb({ stores: [{ id: 1 }] });
    const { id } = gallery.createCategory({ storeId: 1, name: "杯", ...preset });

    gallery.updateCategory({ id, ...edit });

    expect(gallery.getSize(1, id)).toEqual(expected);
    expect(await gallery.listCategories(1)).toMatchObject([expected]);
  });

  it("corrects stored values as it reads them", () => {
    const odd = {
      bleed_top: -5,
      bleed_mode: "blur",
      deliver_ratio_w: 0,
      deliver_ratio_h: 4,
      deliver_format: "gif",
    };
    openTestDb({
      store_category_sizes: [
        { category_id: 1, ...odd },
        { category_id: 2, width: 0 },
      ],
    });

    expect(gallery.getSize(1, 1)).toMatchObject({
      bleed: { top: 0, mode: "mirror" },
      deliverRatio: null,
      deliverFormat: null,
    });
    expect(gallery.getSize(1, 2)).toBeNull();
  });

  it("neither creates nor renames a category whose preset cannot be written", () => {
    const db = openTestDb({ categories: [{ id: 1, name: "旧" }] });
    failWrites("INSERT ON store_category_sizes");

    expect(() => gallery.createCategory({ storeId: 1, name: "新", ...preset })).toThrow("disk is full");
    expect(() => gallery.updateCategory({ id: 1, name: "新", ...preset })).toThrow("disk is full");
    expect(rowsOf(db, "categories")).toMatchObject([{ name: "旧" }]);
  });
});

describe.each([
  ["店铺", gallery.deleteStore, []],
  ["品类", gallery.deleteCategory, ["store 2"]],
  ["分组", gallery.deleteGroup, ["store 2", "category 2"]],
])("deleting a %s", (noun, remove, promptsAbove) => {
  const groups = [{ id: 1 }, { id: 2, store_id: 2, category_id: 2 }];

  it("is refused while an image is reused in it", () => {
    const db = openTestDb({ groups, images: [{ id: 1 }], placements: [{ image_id: 1, group_id: 2 }] });

    expect(() => remove(2)).toThrow(failure("E_DB_HAS_IMAGES", `${noun}下仍有 1 张图片（含复用），禁止删除`));
    expect(rowsOf(db, "placements")).toHaveLength(1);
  });

  it("takes its dangling placements and the prompts of all it holds, and no others", () => {
    const prompts = [1, 2].flatMap((entity_id) =>
      ["store", "category", "group"].map((type) => ({
        entity_type: type,
        entity_id,
        title: `${type} ${entity_id}`,
      })),
    );
    const db = openTestDb({
      groups,
      entity_prompts: prompts,
      placements: [
        { image_id: 7, group_id: 1, status: "orphan" },
        { image_id: 7, group_id: 2, status: "orphan" },
        { image_id: 0, group_id: 2, status: "retired" },
        { image_id: 8, group_id: 2 },
      ],
    });

    remove(2);
    remove(99);

    expect(rowsOf(db, "groups")).toMatchObject([{ id: 1 }]);
    expect(rowsOf(db, "placements")).toMatchObject([{ group_id: 1 }]);
    expect(rowsOf(db, "entity_prompts").map(({ title }) => title)).toEqual([
      ...["store 1", "category 1", "group 1"],
      ...promptsAbove,
    ]);
  });
});

describe("prompts", () => {
  const host = { entityType: "store", entityId: 1 } as const;

  it("numbers them for each host and trims their texts", () => {
    openTestDb({ categories: [{ id: 1 }] });
    gallery.createEntityPrompt({ entityType: "category", entityId: 1, title: "别处", content: "x" });
    const { id } = gallery.createEntityPrompt({ ...host, title: " 一 ", content: " 水彩 " });
    gallery.createEntityPrompt({ ...host, title: "二", content: "线稿" });

    gallery.updateEntityPrompt({ id, content: " 油画 " });

    expect(gallery.listEntityPrompts("store", 1)).toMatchObject([
      { title: "一", content: "油画", sortOrder: 1 },
      { title: "二", content: "线稿", sortOrder: 2 },
    ]);
  });

  it.each<[string, () => unknown]>([
    [
      "店铺、品类或分组不存在",
      () => gallery.createEntityPrompt({ ...host, entityId: 9, title: "", content: "" }),
    ],
    ["提示词标题不能为空", () => gallery.createEntityPrompt({ ...host, title: " ", content: "" })],
    ["提示词内容不能为空", () => gallery.updateEntityPrompt({ id: 1, content: " " })],
    ["提示词不存在", () => gallery.updateEntityPrompt({ id: 9, title: "一" })],
  ])("refuses with %s", (message, write) => {
    openTestDb({ stores: [{ id: 1 }], entity_prompts: [{ id: 1, entity_type: "store" }] });

    expect(write).toThrow(message);
  });
});
