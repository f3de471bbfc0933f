import { installFakeApi, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { type PickerValue, StoreCategoryGroupPicker } from "./index";

const records = (...codes: string[]) => codes.map((code, index) => ({ id: index + 1, name: code, code }));
const control = (label: string) => screen.getByLabelText<HTMLSelectElement>(label);
const set = (label: string, value: string) =>
  act(async () => fireEvent.change(control(label), { target: { value } }));
const press = (text: string) => act(async () => screen.getByText(text).click());
const entries = (label: string) => [...control(label).options].slice(1).map((option) => option.textContent);

async function openPicker() {
  const api = installFakeApi({
    "stores:list": () => records("A", "B", "C"),
    "categories:list": () => records("T", "W"),
    "groups:list": () => [{ id: 1, name: "散图", code: null, imageCount: 3 }],
  });
  const reported: PickerValue[] = [];
  function Page() {
    const [value, setValue] = useState<PickerValue>({ storeId: 1, categoryId: 1, groupId: 1 });
    return (
      <StoreCategoryGroupPicker value={value} onChange={(next) => reported.push(next) && setValue(next)} />
    );
  }
  await act(async () => render(<Page />));
  return { api, reported };
}

it("clears the levels below the one that changes", async () => {
  const { reported } = await openPicker();
  expect(entries("分组")).toEqual(["散图 · 3 张"]);
  await set("品类", "2");
  await set("店铺", "");

  expect(reported).toEqual([
    { storeId: 1, categoryId: 2, groupId: null },
    { storeId: null, categoryId: null, groupId: null },
  ]);
  expect([control("品类"), control("分组"), screen.getByText("+ 新建")]).toMatchObject(
    Array(3).fill({ disabled: true }),
  );
});

it("never offers another store's categories: not meanwhile, not late, not after a failure", async () => {
  const { api } = await openPicker();
  const categories = holdReplies();
  api.handlers["categories:list"] = categories.handler;

  await set("店铺", "2");
  expect(entries("品类")).toEqual([]);
  await set("店铺", "3");
  await categories.answer(1, records("NEW"));
  await categories.answer(0, records("OLD"));
  expect(entries("品类")).toEqual(["NEW（NEW）"]);

  await set("店铺", "1");
  await categories.answer(2, new Error("与主机失去连接"));
  expect(entries("品类")).toEqual([]);
  expect(toastsShown()).toEqual(["error: 与主机失去连接"]);
});

it("says that a store has no category yet, once that is known", async () => {
  const { api } = await openPicker();
  const categories = holdReplies();
  api.handlers["categories:list"] = categories.handler;

  await set("店铺", "2");
  expect(control("品类").textContent).toBe("请选择品类");
  await categories.answer(0, []);
  expect(control("品类").textContent).toBe("还没有品类，请先到图库创建");
});

it("keeps a new group's texts over a cancel and a refusal, and chooses the group once it exists", async () => {
  const { api, reported } = await openPicker();
  const creation = holdReplies();
  api.handlers["groups:create"] = creation.handler;
  await press("+ 新建");
  await press("创建");
  await set("新分组名称", " 小狗 ");
  await set("代号（可选）", "dog-1");
  await press("取消");
  await press("+ 新建");
  await press("创建");
  await creation.answer(0, new Error("名称已存在"));
  await press("创建");
  await press("创建");
  await creation.answer(1, { id: 5 });

  expect(api.sent("groups:create")).toEqual(
    Array(2).fill({ storeId: 1, categoryId: 1, name: "小狗", code: "DOG1" }),
  );
  expect(toastsShown()).toEqual(["error: 名称已存在"]);
  expect(reported).toEqual([{ storeId: 1, categoryId: 1, groupId: 5 }]);
});

it.each([
  { level: "品类", value: "2", chosen: { storeId: 1, categoryId: 2, groupId: null } },
  { level: "分组", value: "", chosen: { storeId: 1, categoryId: 1, groupId: null } },
])(
  "does not choose a new group when another $level was chosen meanwhile",
  async ({ level, value, chosen }) => {
    const { api, reported } = await openPicker();
    const creation = holdReplies();
    api.handlers["groups:create"] = creation.handler;
    await press("+ 新建");
    await set("新分组名称", "小狗");
    await press("创建");
    if (level === "分组") await press("取消");
    await set(level, value);
    await creation.answer(0, { id: 5 });

    expect(reported).toEqual([chosen]);
    expect(entries("分组")).toEqual(["散图 · 3 张"]);
  },
);
