import { installFakeApi, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { CategoryCreatePanel, GroupCreatePanel, StoreCreatePanel } from "./index";

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const type = (label: string, value: string) => fireEvent.change(field(label), { target: { value } });
const press = (name: string) => act(async () => screen.getByRole("button", { name }).click());
const callbacks = () => ({ onCreated: vi.fn(), onCancel: vi.fn() });

it("stops at the first fault of a category, and sends no code when the suggested one is cleared", async () => {
  const api = installFakeApi({
    "categories:list": () => [{ code: "A" }],
    "categories:create": () => ({ id: 9 }),
  });
  await act(async () => render(<CategoryCreatePanel storeId={1} storeName="店" {...callbacks()} />));
  expect(field("代号").value).toBe("B");

  type("代号", "a1");
  type("宽度", "800");
  for (const [label, mended] of [
    ["品类名称", " 卫衣 "],
    ["代号", " "],
    ["高度", "600"],
  ] as const) {
    await press("创建品类");
    type(label, mended);
  }
  await press("创建品类");

  expect(toastsShown()).toEqual([
    "error: 品类名称为必填项",
    "error: 代号只能输入 1~3 位大写字母（不含数字或符号）",
    "error: 尺寸需为正整数（像素），或留空不设置",
    "success: 品类已创建",
  ]);
  expect(screen.queryByText(/代号只能输入/)).toBeNull();
  expect(api.sent("categories:create")).toEqual([
    { storeId: 1, name: "卫衣", width: 800, height: 600, remark: null },
  ]);
});

it("suggests no code in place of one that was typed before the list came", async () => {
  const stores = holdReplies();
  installFakeApi({ "stores:list": stores.handler });
  render(<StoreCreatePanel {...callbacks()} />);
  type("代号", "HF");

  await stores.answer(0, [{ code: "A" }]);

  expect(field("代号").value).toBe("HF");
});

it("counts a store as created when only its cover could not be saved", async () => {
  installFakeApi({
    "dialog:pick-image": () => "/logo.png",
    "stores:create": () => ({ id: 7 }),
    "fs:cover-copy": () => Promise.reject(new Error("尚未配置图库文件夹")),
  });
  const props = callbacks();
  render(<StoreCreatePanel {...props} />);
  type("店铺名称", "海风");
  await press("点击选择封面图");
  await press("创建店铺");

  expect(toastsShown()).toEqual([
    "error: 店铺已创建，但封面保存失败：尚未配置图库文件夹",
    "success: 店铺已创建",
  ]);
  expect(props.onCreated.mock.calls).toEqual([[7]]);
});

it("creates a group once however often Enter is pressed, and keeps the fields after a refusal", async () => {
  const creation = holdReplies();
  const api = installFakeApi({ "groups:create": creation.handler });
  const props = callbacks();
  render(<GroupCreatePanel storeId={1} categoryId={2} contextLabel="店 / T恤" {...props} />);
  type("分组名称", "xiao");
  fireEvent.keyDown(field("分组名称"), { key: "Enter", isComposing: true });
  type("分组名称", "小狗");
  type("代号（可选）", "dog");
  fireEvent.keyDown(field("代号（可选）"), { key: "Enter" });
  fireEvent.keyDown(field("分组名称"), { key: "Enter" });
  await creation.answer(0, new Error("名称已存在"));

  expect(api.sent("groups:create")).toEqual([{ storeId: 1, categoryId: 2, name: "小狗", code: "DOG" }]);
  expect(toastsShown()).toEqual(["error: 名称已存在"]);
  expect(props.onCreated).not.toHaveBeenCalled();
  expect(field("分组名称").value).toBe("小狗");
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "创建分组" }).disabled).toBe(false);
});
