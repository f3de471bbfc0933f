import { type FakeHandlers, installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { useRemoteStore } from "@renderer/stores/remote-store";
import type { RemoteStatus } from "@shared/api";
import { MAC_SECURITY_PREFS_URL } from "@shared/external-url";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { App } from "./app";

const DOWNLOAD_URL = "https://host.test/setup.exe";

afterEach(() => vi.restoreAllMocks());

async function start(handlers: FakeHandlers = {}) {
  const api = installFakeApi(handlers);
  useRemoteStore.setState({ status: remoteStatus("local") });
  await act(async () => render(<App />));
  const offer = (version: string, platform = "win32") =>
    act(() =>
      api.emit("updater:found", {
        hasUpdate: true,
        version,
        currentVersion: "1.0.0",
        downloadUrl: DOWNLOAD_URL,
        platform,
      }),
    );
  return { api, offer };
}

const press = (name: string) => act(async () => fireEvent.click(screen.getByRole("button", { name })));
const dialogText = () => screen.queryByRole("dialog")?.textContent;

function refuse(): never {
  throw new Error("被拒绝");
}

describe("the offer of a newer version", () => {
  it.each([
    { answer: "关闭", hoursLater: 0, offeredAgain: ["1.1.0", "1.2.0"] },
    { answer: "忽略此版本", hoursLater: 25, offeredAgain: ["1.2.0"] },
    { answer: "稍后提醒", hoursLater: 23, offeredAgain: [] },
    { answer: "稍后提醒", hoursLater: 25, offeredAgain: ["1.1.0", "1.2.0"] },
  ])(
    "comes $hoursLater hours after $answer for $offeredAgain",
    async ({ answer, hoursLater, offeredAgain }) => {
      const { offer } = await start();
      offer("1.1.0");

      await press(answer);
      expect(dialogText()).toBeUndefined();

      vi.spyOn(Date, "now").mockReturnValue(Date.now() + hoursLater * 3_600_000);
      const shown = ["1.1.0", "1.2.0"].filter((version) => {
        offer(version);
        return dialogText()?.includes(`v${version}`);
      });
      expect(shown).toEqual(offeredAgain);
    },
  );

  it.each([
    ["darwin", "macOS：双击下载的 .dmg，"],
    ["linux", "Windows：双击下载的 .exe 覆盖安装"],
  ])("tells %s how to install, and stays through Escape and a refused link", async (platform, steps) => {
    const { api, offer } = await start({ "updater:open-download": refuse });
    offer("1.1.0", platform);

    fireEvent.keyDown(screen.getByRole("dialog"), { key: "Escape" });
    await press("立即下载 ↗");

    expect(dialogText()).toContain(steps);
    expect(api.sent("updater:open-download")).toEqual([{ url: DOWNLOAD_URL }]);
    expect(toastsShown()).toEqual(["error: 打开下载链接失败：被拒绝"]);
  });
});

describe("the trust guide", () => {
  function startOn(platform: string, handlers: FakeHandlers = {}) {
    vi.spyOn(navigator, "platform", "get").mockReturnValue(platform);
    vi.spyOn(navigator, "userAgent", "get").mockReturnValue("");
    return start({ "first-run:should-show-guide": () => true, ...handlers });
  }

  it.each([
    ["MacIntel", "首次启动 macOS 信任提示", "我已了解，继续"],
    ["Win32", "首次启动 Windows 信任提示", "我已了解，继续"],
    ["", "信任提示", "我知道了"],
  ])(
    "on %j holds an offer back, and goes even if that cannot be recorded",
    async (platform, title, button) => {
      const { api, offer } = await startOn(platform, { "first-run:mark-shown": refuse });
      offer("1.1.0");
      screen.getByRole("dialog", { name: title });

      const confirm = screen.getByRole("button", { name: button });
      fireEvent.click(confirm);
      fireEvent.click(confirm);

      await screen.findByRole("dialog", { name: "发现新版本" });
      expect(api.sent("first-run:mark-shown")).toHaveLength(1);
    },
  );

  it("comes before onboarding, and leads a Mac to its security settings", async () => {
    const { api } = await startOn("MacIntel", {
      "first-run:onboarding-status": () => ({ completed: false }),
      "app:open-external": () => {},
    });

    await press("打开系统设置");

    expect(api.sent("app:open-external")).toEqual([{ url: MAC_SECURITY_PREFS_URL }]);
  });
});

it("opens no page until the host of the last run has answered, or the user waits no longer", async () => {
  const { api } = await start({ "remote:disconnect": () => remoteStatus("local") });
  const hasPages = () => screen.queryByRole("navigation") !== null;
  const show = (status: RemoteStatus | null) => act(() => useRemoteStore.setState({ status }));
  expect(hasPages()).toBe(true);

  show(null);
  expect(hasPages()).toBe(false);
  show({ ...remoteStatus("disconnected"), serverInfo: null });
  expect(hasPages()).toBe(false);
  await press("不等了，用本机图库");
  expect(api.sent("remote:disconnect")).toHaveLength(1);

  show(remoteStatus("remote"));
  expect(hasPages()).toBe(true);
});
