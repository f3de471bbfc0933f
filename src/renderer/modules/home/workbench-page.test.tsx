import { installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { LAST_MODULE_KEY } from "@renderer/lib/navigation/navigation";
import { moduleRegistry } from "@renderer/modules/registry";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { useUIStore } from "@renderer/stores/ui-store";
import type { ModuleId } from "@shared/module";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { homeModule } from "./index";
import { WorkbenchPage } from "./workbench-page";

const TOOLS = ["dedupe", "infringement", "convert", "removebg", "superres", "compress", "gallery", "labels"];

interface Setup {
  libraryRoot?: string;
  lastModule?: string;
  status?: () => unknown;
}

/**
 * The settings are loaded before rendering, so that the cards start with the library folder known.
 * The async act then lets the onboarding answer arrive before a test looks at the page.
 */
async function openWorkbench({ libraryRoot = "/library", lastModule = "", status }: Setup = {}) {
  const api = installFakeApi({
    "first-run:onboarding-status": status ?? (() => ({ completed: true })),
    "settings:get": () => ({ libraryRoot }),
    "settings:set": (patch) => patch,
  });
  const lookUp = vi.spyOn(moduleRegistry, "get").mockImplementation((id) => {
    if (id === "home") return homeModule;
    // The id serves as title and route too, which is why the entry for the last module reads
    // "继续上次：gallery" below.
    return TOOLS.includes(id) ? { ...homeModule, id: id as ModuleId, title: id, route: `/${id}` } : undefined;
  });
  onTestFinished(() => lookUp.mockRestore());
  history.replaceState(null, "", "/#/home");
  localStorage.setItem(LAST_MODULE_KEY, lastModule);
  await useSettingsStore.getState().load();
  await act(async () => render(<WorkbenchPage />));
  return api;
}

const click = (name: string) => act(async () => fireEvent.click(screen.getByRole("button", { name })));

/** Each button's text with the address that it leads to, or with null when it is disabled. */
function destinations() {
  return Object.fromEntries(
    screen.getAllByRole<HTMLButtonElement>("button").map((button) => {
      // Put back before each click, or a button that leads nowhere would be listed with the
      // address of the one before it.
      history.replaceState(null, "", "/#/home");
      fireEvent.click(button);
      return [button.textContent, button.disabled ? null : window.location.hash];
    }),
  );
}

it.each([
  ["no intent", () => ({}), "素材清理 图片加工 归档编货号"],
  ["edit", () => ({ intent: "edit" }), "图片加工 素材清理 归档编货号"],
  ["archive", () => ({ intent: "archive" }), "归档编货号 素材清理 图片加工"],
  ["a failed request", () => Promise.reject(new Error("读不出来")), "素材清理 图片加工 归档编货号"],
])("orders the cards for %s", async (_, status, order) => {
  await openWorkbench({ status });
  const titles = screen.getAllByRole("heading", { level: 2 }).map((heading) => heading.textContent);
  // The empty list of toasts matters for the failed request: it falls back to the usual order
  // without telling the user.
  expect([titles.join(" "), toastsShown()]).toEqual([order, []]);
});

describe("the ways into the modules", () => {
  it("lead to each module, and leave the last module as it was", async () => {
    await openWorkbench({ lastModule: "gallery" });

    expect(destinations()).toEqual({
      "继续上次：gallery": "#/gallery",
      开始图片去重: "#/dedupe",
      侵权自检: "#/infringement",
      "裁剪与尺寸 改尺寸/排版/转格式": "#/convert",
      "一键抠图 去背景，输出透明图": "#/removebg",
      "高清放大 小图放大变清晰": "#/superres",
      "图片压缩 控制文件大小": "#/compress",
      打开图库: "#/gallery",
      标签管理: "#/labels",
    });
    // Clicking through all the buttons has not replaced the stored module, since these links
    // bypass `navigate`.
    expect(localStorage.getItem(LAST_MODULE_KEY)).toBe("gallery");
  });

  it("are closed for what a partner machine would be turned away from", async () => {
    // With no library root this machine would offer the folder choice. The gallery pill expected
    // below shows that a partner machine is not asked for one.
    await openWorkbench({ libraryRoot: "", lastModule: "infringement" });

    act(() => useRemoteStore.setState({ status: remoteStatus("remote", ["write.dedupe"]) }));

    expect(destinations()).toMatchObject({
      开始图片去重: "#/dedupe",
      "侵权自检 请在主机上使用": null,
      打开图库: "#/gallery",
    });
    // The last module was "infringement", which is closed here, so its entry is gone and not
    // merely disabled.
    expect(screen.queryByText(/继续上次/)).toBeNull();
  });

  // Three different reasons: nothing is stored, the workbench itself is stored, or the registry
  // does not know the id.
  it.each(["", "home", "workflow"])("offer no return to the last module %j", async (lastModule) => {
    await openWorkbench({ lastModule });
    expect(screen.queryByText(/继续上次/)).toBeNull();
  });
});

it("says where a dropped folder belongs", async () => {
  await openWorkbench();

  // Dropped on the heading, the event bubbles up to the page's outer element, which holds the drop
  // handlers.
  fireEvent.drop(screen.getByText("工作台"), {
    dataTransfer: { types: ["Files"], files: [new File([], "新图")] },
  });

  expect(toastsShown()).toEqual(["info: 请先打开要用的工具，再把图片拖进去"]);
});

describe("without a library", () => {
  it("opens the settings on the library's location", async () => {
    await openWorkbench({ libraryRoot: "" });

    await click("选择图库文件夹");

    expect(window.location.hash).toBe("#/settings");
    // The address names only the settings page; the tab and the section wait in the UI store.
    expect(useUIStore.getState()).toMatchObject({
      pendingSettingsTab: "gallery",
      pendingSettingsSub: "location",
    });
  });
});
