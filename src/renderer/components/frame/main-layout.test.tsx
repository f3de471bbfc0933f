import { installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { setNavGuard } from "@renderer/lib/navigation/nav-guard";
import {
  LAST_MODULE_KEY,
  startNavigation,
  systemNavigate,
  useNavigationStore,
} from "@renderer/lib/navigation/navigation";
import { watchConnection } from "@renderer/lib/requests/partner-mode";
import { useImportWorkbench } from "@renderer/modules/import";
import { moduleRegistry } from "@renderer/modules/registry";
import { usePageActive } from "@renderer/stores/active-page-store";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { watchOtherComputers } from "@renderer/stores/library-folder-store";
import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { useRemoteStore } from "@renderer/stores/remote-store";
import type { RemoteStatus } from "@shared/api";
import type { AppModuleDefinition, ModuleId } from "@shared/module";
import type { CapabilityStatus } from "@shared/types";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { MainLayout } from "./main-layout";

let brokenPage: ModuleId | null = null;

function register(id: ModuleId, fields: Partial<AppModuleDefinition> = {}): void {
  function Page() {
    if (brokenPage === id) throw new Error("画不出来");
    return <input aria-label={`${id} draft`} data-active={usePageActive(id)} />;
  }
  const component = async () => ({ default: Page });
  const definition = { id, title: id, icon: id, route: `/${id}`, awaits: [], follows: [], requires: [] };
  moduleRegistry.register({ ...definition, component, ...fields });
}

register("home");
register("gallery", { navGroup: "library" });
register("dedupe", { navGroup: "cleanup" });
register("infringement", { navGroup: "cleanup" });
register("convert", { navGroup: "edit" });
register("compress", { navGroup: "edit", navHidden: true });
register("labels", { navGroup: "library", requires: ["embedding"] });
register("import", { navGroup: "library", navHidden: true });

async function openWindow(hash = "") {
  const api = installFakeApi();
  history.replaceState(null, "", `/${hash}`);
  useNavigationStore.setState(useNavigationStore.getInitialState());
  onTestFinished(startNavigation());
  onTestFinished(watchConnection());
  await settle(() => render(<MainLayout />));
  return api;
}

/** A change of the address is announced in a later task, and may cause a second one. */
async function settle(action: () => unknown): Promise<void> {
  act(() => void action());
  for (let turn = 0; turn < 3; turn++) await act(() => new Promise((resolve) => setTimeout(resolve)));
}

const click = (name: string) => settle(() => fireEvent.click(screen.getByRole("button", { name })));
const setAddress = (hash: string) => settle(() => Object.assign(window.location, { hash }));
const setStatus = (status: RemoteStatus) => settle(() => useRemoteStore.setState({ status }));
const draftOf = (id: ModuleId) => screen.queryByLabelText<HTMLInputElement>(`${id} draft`);
const visiblePage = () => document.querySelector<HTMLElement>("[data-page]:not([hidden])")?.dataset.page;
const sidebarEntries = () => [...screen.getByRole("navigation").children].map((group) => group.textContent);

describe("pages", () => {
  it.each([
    ["", "home"],
    ["#/workflow", "home"],
    ["#dedupe", "dedupe"],
    ["#/dedupe?runId=1&nodeId=2", "dedupe"],
  ])("shows for the address %j the page %s, and leaves the address alone", async (hash, page) => {
    await openWindow(hash);
    expect([visiblePage(), window.location.hash]).toEqual([page, hash]);
  });

  it("keeps the last four pages alive and tells them which one is visible", async () => {
    await openWindow();
    await click("gallery");
    const draft = draftOf("gallery");
    for (const page of ["dedupe", "infringement", "convert"]) await click(page);
    expect([draftOf("home"), draft?.dataset.active]).toEqual([null, "false"]);

    await click("gallery");

    expect(draftOf("gallery")).toBe(draft);
    expect(draft?.dataset.active).toBe("true");
  });

  it("remembers the last module entered through the sidebar only", async () => {
    await openWindow();
    await click("convert");
    await click("home");
    await setAddress("#/gallery");

    expect([visiblePage(), localStorage.getItem(LAST_MODULE_KEY)]).toEqual(["gallery", "convert"]);
  });

  it("confines a page's crash to that page, logs it once and lets the user try again", async () => {
    const api = await openWindow();
    brokenPage = "convert";
    await click("convert");
    expect(api.logged).toEqual(["渲染异常：画不出来"]);
    expect(draftOf("home")).not.toBeNull();

    brokenPage = null;
    await click("重新打开");

    expect(draftOf("convert")).not.toBeNull();
  });
});

describe("a guard", () => {
  async function openGuardedPage(hash: string): Promise<void> {
    await openWindow(hash);
    setNavGuard("convert", () => "正在导出");
    onTestFinished(() => setNavGuard("convert", null));
  }

  it.each([
    ["the sidebar", () => click("gallery")],
    ["the address", () => setAddress("#/gallery")],
  ])("asks before the page is left through %s", async (_way, leave) => {
    await openGuardedPage("#/convert");
    await leave();
    screen.getByText("正在导出");
    await click("取消");
    expect([visiblePage(), window.location.hash]).toEqual(["convert", "#/convert"]);

    await leave();
    await click("离开");

    expect([visiblePage(), screen.queryByRole("dialog")]).toEqual(["gallery", null]);
  });

  it("is not asked while its page is hidden", async () => {
    await openGuardedPage("#/home");
    await click("gallery");
    expect(visiblePage()).toBe("gallery");
  });

  it("still holds after a system navigation to the page that was showing", async () => {
    await openGuardedPage("#/convert");
    await settle(() => systemNavigate("convert"));
    await setAddress("#/gallery");
    expect(visiblePage()).toBe("convert");
  });
});

describe("the sidebar", () => {
  it.each([
    [remoteStatus("local"), ["素材清理dedupeinfringement", "图片加工convert", "我的图库gallerylabels"]],
    [remoteStatus("remote", ["write.dedupe"]), ["素材清理dedupe", "图片加工convert", "我的图库gallery"]],
    [remoteStatus("disconnected", ["write.import"]), ["图片加工convert", "我的图库gallery"]],
  ])("groups the modules that mode $mode may use", async (status, sections) => {
    await openWindow();
    await setStatus(status);
    expect(sidebarEntries()).toEqual(["home", ...sections]);
  });

  it("closes a module until its capability arrives", async () => {
    await openWindow();
    await click("依赖能力不可用（embedding）");
    expect(visiblePage()).toBe("home");

    act(() =>
      useCapabilityStore.getState().applyRemote({ embedding: { available: true } } as CapabilityStatus),
    );
    await click("labels");

    expect(visiblePage()).toBe("labels");
  });

  it("opens a link once for a double click, and again after a failure", async () => {
    const api = await openWindow();
    api.handlers["app:open-external"] = () => Promise.reject(new Error("没有浏览器"));
    fireEvent.click(screen.getByText("问题反馈"));
    await click("问题反馈");
    expect(toastsShown()).toEqual(["error: 打开问题反馈页面失败：没有浏览器"]);

    await click("问题反馈");

    const request = { url: expect.stringMatching(/feedback\.html\?v=1\.2\.3&p=(Mac|Windows|Other)$/) };
    expect(api.sent("app:open-external")).toEqual([request, request]);
  });
});

it.each([
  [remoteStatus("local"), true],
  [remoteStatus("remote", ["write.import"]), true],
  [remoteStatus("remote"), false],
])(
  "leads the import's address to the gallery, and opens the workbench if it may (%#)",
  async (status, open) => {
    await openWindow("#/convert");
    await setStatus(status);

    await setAddress("#/import");

    expect([visiblePage(), location.hash, useImportWorkbench.getState().open]).toEqual([
      "gallery",
      "#/gallery",
      open,
    ]);
  },
);

describe("on a partner machine", () => {
  it.each([
    ["dedupe", [], "gallery"],
    ["dedupe", ["write.dedupe"], "dedupe"],
    ["infringement", ["write.dedupe"], "home"],
    ["labels", ["write.dedupe"], "home"],
  ])("the page %s with the host's features %j leads to %s", async (page, features, shown) => {
    await openWindow(`#/${page}`);
    await setStatus(remoteStatus("remote", features));
    expect(visiblePage()).toBe(shown);

    await setAddress(`#/${page}`);

    expect(visiblePage()).toBe(shown);
  });

  it.each([
    ["local", "remote", 0, "convert"],
    ["remote", "disconnected", 0, "convert"],
    ["disconnected", "remote", 1, "convert"],
    ["remote", "local", 1, "gallery"],
    ["disconnected", "local", 1, "gallery"],
  ] as const)("a change from %s to %s reloads %i times and shows %s", async (from, to, reloads, page) => {
    const reload = vi.spyOn(window.location, "reload").mockReset().mockReturnValue();
    await openWindow("#/convert");

    await setStatus(remoteStatus(from));
    await setStatus(remoteStatus(to));

    expect([reload.mock.calls.length, visiblePage()]).toEqual([reloads, page]);
  });

  it.each<[string, (isUnsaved: boolean) => void]>([
    ["open boards", (isUnsaved) => setPageDirty("convert", isUnsaved)],
    [
      "an import draft",
      (isUnsaved) => useImportWorkbench.getState().setChecked(new Set(isUnsaved ? ["a"] : [])),
    ],
  ])("the reload waits for %s, and then for a change of page", async (_, setUnsaved) => {
    const reload = vi.spyOn(window.location, "reload").mockReset().mockReturnValue();
    await openWindow("#/convert");
    setUnsaved(true);

    await setStatus(remoteStatus("disconnected"));
    await setStatus(remoteStatus("remote"));
    await setAddress("#/gallery");
    await settle(() => setUnsaved(false));
    expect(reload).not.toHaveBeenCalled();

    await setAddress("#/home");
    expect(reload).toHaveBeenCalledOnce();
  });

  it("another library gets new pages, except for the tools on this machine's files", async () => {
    await openWindow("#/compress");
    await setAddress("#/convert");
    const [tool, boards] = [draftOf("compress"), draftOf("convert")];

    await setStatus(remoteStatus("remote"));

    expect(draftOf("compress")).toBe(tool);
    expect(draftOf("convert")).not.toBe(boards);
  });

  it("a library that the host has moved is loaded anew, though not under unsaved work", async () => {
    const reload = vi.spyOn(window.location, "reload").mockReset().mockReturnValue();
    await openWindow("#/convert");
    const { serverInfo, ...host } = remoteStatus("remote");
    const moveTo = (libraryRoot: string) =>
      setStatus({ ...host, serverInfo: { ...serverInfo!, libraryRoot } });
    await moveTo("E:\\图库");

    setPageDirty("convert", true);
    await moveTo("F:\\图库");
    expect(reload).not.toHaveBeenCalled();

    setPageDirty("convert", false);
    await moveTo("G:\\图库");
    expect(reload).toHaveBeenCalledOnce();
  });

  it("the host of the last run is awaited without a reload, and missed with the reason", async () => {
    const reload = vi.spyOn(window.location, "reload").mockReset().mockReturnValue();
    await openWindow();
    await setStatus({ ...remoteStatus("disconnected"), serverInfo: null });
    await setStatus(remoteStatus("remote"));
    expect(reload).not.toHaveBeenCalled();

    useRemoteStore.setState({ status: null });
    await setStatus({ ...remoteStatus("local"), error: "无法连接主机" });

    expect(toastsShown()).toEqual(["error: 无法连接主机"]);
  });

  it("the banner of a lost connection gives the reason and offers to reconnect", async () => {
    const api = await openWindow();
    api.handlers["remote:reconnect"] = () => Promise.reject(new Error("超时"));
    await setStatus({ ...remoteStatus("disconnected"), error: "ECONNREFUSED" });
    expect(screen.getByRole("alert").textContent).toContain("｜最近失败原因：ECONNREFUSED");

    await click("立即重连");
    api.handlers["remote:reconnect"] = () => ({ ...remoteStatus("disconnected"), error: "连接令牌无效" });
    await click("立即重连");

    expect(toastsShown()).toEqual(["error: 重连失败：超时", "error: 重连失败：连接令牌无效"]);
  });
});

it("says which computer has the library open, until the seller insists or that one leaves", async () => {
  const api = await openWindow();
  api.handlers["library:status"] = () => ({ configured: true, exists: true, root: "/图库", openOn: "前台" });
  api.handlers["library:open-anyway"] = () => api.emit("library:open-elsewhere", { computer: null });
  await settle(watchOtherComputers);
  expect(screen.getByRole("note").textContent).toContain("电脑「前台」正在使用这个图库");

  await click("仍要在这里修改");

  expect(screen.queryByRole("note")).toBeNull();
});
