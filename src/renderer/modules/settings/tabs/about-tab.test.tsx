import { clickButtons } from "@kit/clicks";
import { installFakeApi, toastsShown } from "@kit/fake-api";
import type { IpcData } from "@shared/ipc";
import { render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { AboutTab } from "./about-tab";

const DOWNLOAD_URL = "https://host.test/setup.exe";

const lastButton = () => screen.getAllByRole("button").at(-1)?.textContent;

async function check(answer: IpcData<"updater:check">) {
  const api = installFakeApi({ "updater:check": () => answer, "updater:open-download": () => {} });
  render(<AboutTab />);
  await clickButtons("检查更新");
  return api;
}

it.each([
  [{ hasUpdate: false }, "success: 当前已是最新版本"],
  [{ hasUpdate: false, error: "连不上" }, "error: 检查更新失败: 连不上"],
])("can check again after %o", async (answer, toast) => {
  await check(answer);

  expect([toastsShown(), lastButton()]).toEqual([[toast], "检查更新"]);
});

it("leads to the installer of a newer version", async () => {
  const api = await check({ hasUpdate: true, version: "2.0.0", downloadUrl: DOWNLOAD_URL });
  screen.getByText("发现新版本 v2.0.0");

  await clickButtons("在浏览器中下载");

  expect(api.sent("updater:open-download")).toEqual([{ url: DOWNLOAD_URL }]);
});

it("offers no download of a version without an installer", async () => {
  await check({ hasUpdate: true, version: "2.0.0" });

  screen.getByText("该更新源未返回下载链接");
  expect(lastButton()).toBe("导出日志文件");
});
