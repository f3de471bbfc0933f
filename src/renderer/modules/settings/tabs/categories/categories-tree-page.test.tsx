/*
 * Runs the whole categories page against a fake API and checks what happens to typed text when
 * replies come late, when a panel is saved and when changes are dropped. Each test opens the page
 * at a node through openTree, then types and clicks as a user would, and reads the result from the
 * screen or from the requests the fake API has recorded. Replies that must arrive at a chosen
 * moment are held back and answered by hand.
 */
import { clickButtons } from "@kit/clicks";
import { type FakeHandlers, installFakeApi } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { holdsUnsavedWork } from "@renderer/stores/page-dirty-store";
import { ZERO_BLEED } from "@shared/constants";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { CategoriesTreePage } from "./categories-tree-page";

/**
 * One shape serves as store, category and group alike.
 */
const record = (id: number, name: string) => ({ id, name, code: "A", remark: null, imageCount: 0 });

/**
 * The hash is set before rendering, because it names the node the page opens at. The handlers
 * passed in are spread last and so replace the defaults, and the asynchronous act lets the first
 * replies arrive before the test goes on.
 */
async function openTree(handlers: FakeHandlers, node = "edit=store&storeId=1") {
  window.location.hash = `#/settings?${node}`;
  const api = installFakeApi({
    "stores:list": () => [record(1, "海风")],
    "categories:list": () => [record(2, "T恤")],
    "groups:list": () => [],
    "groups:create": () => record(3, "小狗"),
    "entity-prompts:list": () => [],
    "fs:read-data-uri": () => "data:,",
    ...handlers,
  });
  await act(async () => render(<CategoriesTreePage />));
  return api;
}

const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

it("leaves a form that is being filled in open, when an earlier creation shows in the tree at last", async () => {
  const api = await openTree({});
  const reloads = holdReplies();
  await clickButtons("展开", "新建分组");
  type("分组名称", "小狗");
  // Held back only now, so the first load has gone through and it is the reload after the creation
  // that waits.
  api.handlers["stores:list"] = reloads.handler;
  await clickButtons("创建分组");
  expect(screen.queryByLabelText("分组名称")).toBeNull();

  await clickButtons("新建分组");
  type("分组名称", "小猫");
  // Put in place before the held reply is let go, so the new group can appear in the tree while
  // the second form is open.
  api.handlers["groups:list"] = () => [record(3, "小狗")];
  await reloads.answer(0, [record(1, "海风")]);

  screen.getByTitle("小狗");
  screen.getByDisplayValue("小猫");
});

it("stores a prompt once, although the panel is saved while the prompt is on its way", async () => {
  const creations = holdReplies();
  const api = await openTree({ "entity-prompts:create": creations.handler, "stores:update": () => {} });
  type("提示词标题", "复古风");
  type("提示词内容", "vintage");

  // The creation has no answer yet when the panel is saved, so the prompt's texts could be taken
  // for unsaved ones and sent a second time.
  await clickButtons("添加提示词", "保存");
  await creations.answer(0, { id: 1 });

  expect([api.sent("entity-prompts:create").length, api.sent("stores:update").length]).toEqual([1, 1]);
});

it("keeps the meaning of a typed size, whatever bleed is entered before or after a save", async () => {
  const category = { ...record(2, "T恤"), bleed: ZERO_BLEED };
  const api = await openTree({ "categories:list": () => [category] }, "edit=category&categoryId=2");
  // Writes the saved fields back into the object that "categories:list" returns, so a reload after
  // the save reads what was stored.
  api.handlers["categories:update"] = (saved) => Object.assign(category, saved);
  const save = async () => {
    await clickButtons("保存");
    return api.sent("categories:update").at(-1);
  };

  fireEvent.click(screen.getByRole("radio", { name: "按交付" }));
  type("宽度", "1520");
  fireEvent.click(screen.getByRole("radio", { name: "按成品" }));
  type("高度", "1000");
  // The loop takes the string one character at a time, each being the label of an edge. The width
  // was typed with bleed, so 1520 less 10 left and 10 right is 1500; the height was typed without
  // bleed and stays 1000.
  for (const edge of "上右下左") type(`${edge}出血`, "10");
  expect(await save()).toMatchObject({ width: 1500, height: 1000 });

  // After the save the width still counts as 1520 with bleed: less 30 left and 10 right it is
  // 1480.
  type("左出血", "30");
  expect(await save()).toMatchObject({ width: 1480, height: 1000 });
});

it("drops what was typed only when asked to, and then saves nothing of it", async () => {
  const api = await openTree({ "stores:update": () => {} });
  type("店铺名称", "山风");
  type("提示词标题", "复古风");

  await clickButtons("放弃修改", "取消");
  screen.getByDisplayValue("山风");
  await clickButtons("放弃修改");
  // The bar's button and the dialog's confirm button have the same name; the dialog's is the last
  // of them.
  fireEvent.click(screen.getAllByRole("button", { name: "放弃修改" }).at(-1)!);
  await act(async () => {});

  expect(screen.queryByText("有未保存的修改")).toBeNull();
  await clickButtons("保存");
  expect(api.sent("stores:update")).toMatchObject([{ name: "海风" }]);
  expect(api.sent("entity-prompts:create")).toEqual([]);
});

it("still counts what was typed as unsaved when another page is open, until it is dropped", async () => {
  // One field belongs to the panel and the other to the prompt form, so both kinds of draft are
  // covered. The cleanup unmounts the page, and the second openTree has to find the draft again
  // for there to be anything to drop.
  for (const field of ["店铺名称", "提示词内容"]) {
    await openTree({});
    type(field, "vintage");
    cleanup();
    expect(holdsUnsavedWork()).toBe(true);

    await openTree({});
    await clickButtons("放弃修改");
    fireEvent.click(screen.getAllByRole("button", { name: "放弃修改" }).at(-1)!);
    await act(async () => {});
    cleanup();
    expect(holdsUnsavedWork()).toBe(false);
  }
});
