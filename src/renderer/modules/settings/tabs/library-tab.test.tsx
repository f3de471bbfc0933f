/*
 * Drives the library tab through a fake API to pin down when a picked folder is saved at once,
 * when it is questioned and when it is ignored. What counts is the list of settings requests that
 * were sent.
 */
import { clickButtons } from "@kit/clicks";
import { installFakeApi, remoteStatus } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { useRemoteStore } from "@renderer/stores/remote-store";
import type { AppSettings } from "@shared/types";
import { act, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { LibraryTab } from "./library-tab";

/**
 * The old folder always holds 9 of 9, so its own status stays good; the argument sets how many the
 * new folder holds. The settings prop is never updated, so the old folder remains the current one
 * on screen.
 */
async function openTab(found: number) {
  const api = installFakeApi({
    "library:status": () => ({ configured: true, exists: true, root: "/old" }),
    "library:count-designs": ({ root }) => ({ archived: 9, found: root === "/old" ? 9 : found }),
    "dialog:pick-folder": () => "/new",
    "settings:set": () => ({ libraryRoot: "/new" }),
  });
  await act(async () => render(<LibraryTab settings={{ libraryRoot: "/old" } as AppSettings} />));
  await clickButtons("选择…");
  return api;
}

it("takes a folder at once that holds every design", async () => {
  const api = await openTab(9);
  screen.getByText("✓ 文件夹有效，可以正常入库。图库的 9 张图片都在这里。");
  expect(api.sent("settings:set")).toEqual([{ libraryRoot: "/new" }]);
});

it("says how many designs a folder holds before it becomes the library", async () => {
  const api = await openTab(2);
  screen.getByText(/图库共有 9 张图片，这个文件夹里有 2 张。/);
  // Cancelling and picking again brings the same question back. Nothing may have been sent up to
  // here, which shows that the question alone saves nothing.
  await clickButtons("取消", "选择…");
  expect(api.sent("settings:set")).toEqual([]);

  await clickButtons("仍然使用");
  expect(api.sent("settings:set")).toEqual([{ libraryRoot: "/new" }]);
});

it("keeps the folder that was chosen last, however long an earlier one takes to read", async () => {
  const counts = holdReplies();
  const api = await openTab(0);
  // The first pick found 0 of 9 and left a question open; it is dismissed before the count handler
  // is swapped for one that holds its replies.
  await clickButtons("取消");
  api.handlers["library:count-designs"] = counts.handler;
  for (const folder of ["/slow", "/quick"]) {
    api.handlers["dialog:pick-folder"] = () => folder;
    await clickButtons("选择…");
  }

  // The second pick is answered first. Both replies report a complete folder, so a late answer
  // that was not dropped would show up as a second save.
  for (const choice of [1, 0]) await counts.answer(choice, { archived: 9, found: 9 });

  expect(api.sent("settings:set")).toEqual([{ libraryRoot: "/quick" }]);
});

// The count would find nothing in the new folder, yet it is saved without a question, and no count
// is requested for the current folder either.
it("compares no folder with the designs of a host", async () => {
  useRemoteStore.setState({ status: remoteStatus("remote") });
  const api = await openTab(0);
  screen.getByText(/现在用的是主机上的图库/);
  expect([api.sent("library:count-designs"), api.sent("settings:set")]).toEqual([
    [],
    [{ libraryRoot: "/new" }],
  ]);
});
