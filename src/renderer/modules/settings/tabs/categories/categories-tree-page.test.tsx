import { clickButtons } from "@kit/clicks";
import { type FakeHandlers, installFakeApi } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { CategoriesTreePage } from "./categories-tree-page";

const record = (id: number, name: string) => ({ id, name, code: "A", remark: null, imageCount: 0 });

async function openTree(handlers: FakeHandlers) {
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
  api.handlers["stores:list"] = reloads.handler;
  await clickButtons("创建分组");
  expect(screen.queryByLabelText("分组名称")).toBeNull();

  await clickButtons("新建分组");
  type("分组名称", "小猫");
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

  await clickButtons("添加提示词", "保存");
  await creations.answer(0, { id: 1 });

  expect([api.sent("entity-prompts:create").length, api.sent("stores:update").length]).toEqual([1, 1]);
});
