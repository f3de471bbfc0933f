import { installFakeApi, remoteStatus } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { AppError } from "@shared/errors";
import { renderHook } from "@testing-library/react";
import { expect, it } from "vitest";
import { ThumbnailMemory, useThumbnailSrc } from "./thumbnails";

function setUp() {
  const { handler, answer } = holdReplies();
  const api = installFakeApi({ "fs:read-data-uri": handler });
  const show = (path: string, memory?: ThumbnailMemory) =>
    renderHook((shown) => useThumbnailSrc(shown, 0, memory), { initialProps: path });
  const asked = () =>
    api
      .sent("fs:read-data-uri")
      .map((request) => Object.values(request!).join())
      .join("");
  return { answer, show, asked };
}

it("asks for six at a time, in order, and not for a card that left while it waited", async () => {
  const { answer, show, asked } = setUp();
  const cards = [..."0123456789"].map((path) => show(path));
  expect(asked()).toBe("012345");

  await answer(3, new Error("损坏"));
  expect(asked()).toBe("0123456");
  cards[7]!.unmount();
  await answer(0, "data:0");
  expect(asked()).toBe("01234568");

  for (const request of [1, 2, 4, 5, 6, 7, 8]) await answer(request, "data:");
  expect(asked()).toBe("012345689");
});

it("asks again for what failed while the host was lost, whether its card stayed or comes back", async () => {
  const { answer, show, asked } = setUp();
  const memory = new ThumbnailMemory();
  useRemoteStore.setState({ status: remoteStatus("disconnected") });
  const [stays, leaves] = [show("a", memory), show("b", memory)];
  for (const request of [0, 1]) await answer(request, new Error("与主机失去连接"));
  leaves.unmount();

  useRemoteStore.setState({ status: remoteStatus("remote") });
  show("b", memory);
  for (const request of [2, 3]) await answer(request, "data:");

  expect([asked(), stays.result.current.src]).toEqual(["abab", "data:"]);
});

it("calls only a vanished file missing, and asks no second time", async () => {
  const { answer, show, asked } = setUp();
  const [gone, damaged] = [show("a"), show("b")];
  await answer(0, new AppError("E_FS_NOT_FOUND", "图片文件已丢失或已被移动"));
  await answer(1, new Error("损坏"));
  gone.rerender("a");

  expect([gone.result.current.missing, damaged.result.current.missing]).toEqual([true, false]);
  expect(asked()).toBe("ab");
});

it("never shows one file's picture for another", async () => {
  const { answer, show } = setUp();
  const card = show("a");
  card.rerender("b");
  await answer(1, "data:b");
  await answer(0, "data:a");
  expect(card.result.current.src).toBe("data:b");

  card.rerender("c");
  expect(card.result.current.src).toBe("");
  await answer(2, "data:c");
});

it("shows a card that scrolls back into view at once", async () => {
  const { answer, show, asked } = setUp();
  const memory = new ThumbnailMemory();
  const first = show("a", memory);
  await answer(0, "data:a");
  first.unmount();

  expect(show("a", memory).result.current.src).toBe("data:a");
  expect(asked()).toBe("a");
});
