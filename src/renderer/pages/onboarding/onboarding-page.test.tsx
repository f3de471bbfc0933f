/*
 * Tests the first-start page against a fake api: the intent it completes with, and what it says
 * about the library folder. `openOnboarding` renders the page before the settings are loaded, then
 * loads them; the folder tests go on to pick a folder with `chooseFolder`. The verdict is read
 * from the status line, which is empty, valid or missing.
 */
import { type FakeHandlers, installFakeApi, toastsShown } from "@kit/fake-api";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { describe, expect, it, vi } from "vitest";
import { OnboardingPage } from "./onboarding-page";

const VALID = "✓ 文件夹有效";
const MISSING = "所选文件夹不存在，请重新选择";

async function openOnboarding(libraryRoot = "", handlers: FakeHandlers = {}) {
  const api = installFakeApi({
    "settings:get": () => ({ libraryRoot }),
    "settings:set": (patch) => patch,
    ...handlers,
  });
  const onComplete = vi.fn();
  render(<OnboardingPage onComplete={onComplete} />);
  // Holds only while the settings store is still empty; the load below then brings in the real
  // page.
  expect(document.body.textContent).toBe("加载中…");
  await act(() => useSettingsStore.getState().load());
  return { api, onComplete };
}

const click = (text: string) => act(async () => fireEvent.click(screen.getByText(text)));
const folderMessage = () => screen.getByRole("status").textContent;

// Each row has the texts to click in order and the intent expected. A second card replaces the
// first, the same card twice takes the choice back, and either footer button completes.
it.each([
  [["开始使用"], undefined],
  [["加工图片", "先随便看看"], "edit"],
  [["加工图片", "批量清理素材", "开始使用"], "cleanup"],
  [["建图库归档", "建图库归档", "开始使用"], undefined],
])("completes after %j with the intent %s, and needs no folder", async (clicks, intent) => {
  const { api, onComplete } = await openOnboarding();

  for (const text of clicks) await click(text);

  expect(onComplete.mock.calls).toEqual([[intent]]);
  expect(toastsShown()).toEqual(["success: 准备就绪，欢迎使用 Gravomi！"]);
  // Without a root there is nothing to check, so no status request may have been sent.
  expect([folderMessage(), api.sent("library:status")]).toEqual(["", []]);
});

describe("the library folder", () => {
  // Replaces the handlers before the click, so that both the picker and the check that follows it
  // get the new answers.
  async function chooseFolder(api: ReturnType<typeof installFakeApi>, root: string): Promise<void> {
    api.handlers["dialog:pick-folder"] = () => root;
    api.handlers["library:status"] = () => ({ root, exists: true });
    await click("选择…");
  }

  // A plain no and a failed check read the same, and neither raises a toast. Picking "/usb" again
  // leaves the root unchanged, so the message can only turn valid because choosing also repeats
  // the check.
  it.each([
    ["is gone", () => ({ exists: false })],
    ["cannot be checked", () => Promise.reject(new Error("读不出来"))],
  ])("counts as missing when it %s, until it is chosen again", async (_, status) => {
    const { api } = await openOnboarding("/usb", { "library:status": status });
    expect([folderMessage(), toastsShown()]).toEqual([MISSING, []]);

    await chooseFolder(api, "/usb");

    expect(folderMessage()).toBe(VALID);
  });

  it("is not judged by a late answer about the folder before it", async () => {
    // The resolver is kept outside its promise, so that the test can answer for "/nas" after
    // "/designs" has been found valid.
    let answer = (_: unknown) => {};
    const late = new Promise((resolve) => (answer = resolve));
    const { api } = await openOnboarding("/nas", { "library:status": () => late });
    expect(folderMessage()).toBe("");

    await chooseFolder(api, "/designs");
    await act(async () => answer({ root: "/nas", exists: false }));

    expect([folderMessage(), api.sent("settings:set")]).toEqual([VALID, [{ libraryRoot: "/designs" }]]);
  });

  it("stays as it was when the new one is refused", async () => {
    const { api } = await openOnboarding("/old", {
      "library:status": () => ({ exists: false }),
      "settings:set": () => Promise.reject(new Error("磁盘已满")),
    });

    await chooseFolder(api, "/designs");

    // The failed save ends the choice before the check is repeated. The handler that would now say
    // the folder exists is not asked, and the old verdict stands.
    expect([folderMessage(), toastsShown()]).toEqual([MISSING, ["error: 磁盘已满"]]);
    expect(screen.queryByTitle("/old")).not.toBeNull();
  });
});
