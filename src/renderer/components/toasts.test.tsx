/*
 * Checks how long toasts stay, how equal ones merge and how they are dismissed. Each test gets a
 * freshly rendered `Toasts`; time moves only through `wait`, so the waits within a test add up.
 */
import { installFakeApi } from "@kit/fake-api";
import { toastError, toastInfo, toastSuccess, useToastStore } from "@renderer/stores/toast-store";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Toasts } from "./toasts";

beforeEach(() => {
  // Comes before the render and the first toast, so that their timers start on the fake clock.
  vi.useFakeTimers();
  installFakeApi();
  render(<Toasts />);
});
afterEach(() => void vi.useRealTimers());

const onScreen = () => screen.queryAllByRole("paragraph").map((text) => text.textContent);
/**
 * The async form lets promises settle as well, and `act` applies the renders that follow.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it("shows the three newest; successes and infos leave by themselves, errors stay", async () => {
  act(() => {
    toastError("最早");
    toastError("错误");
    toastInfo("提示");
    toastSuccess("成功");
  });
  expect(onScreen()).toEqual(["成功", "提示", "错误"]);
  // The success is gone after 4000 ms, the info after 4000 + 2000 = 6000.
  await wait(4000);
  expect(onScreen()).toEqual(["提示", "错误"]);
  await wait(2000);
  expect(onScreen()).toEqual(["错误"]);
  await wait(60_000);
  fireEvent.click(screen.getByText("错误"));

  expect(onScreen()).toEqual([]);
  // The history keeps all four, even 最早, which the three newer ones kept off the screen.
  expect(useToastStore.getState().history).toHaveLength(4);
});

it("shows identical toasts as one, which counts down anew", async () => {
  act(() => {
    toastError("连接已断开");
    toastSuccess("已保存");
  });
  await wait(3000);
  act(() => {
    toastError("连接已断开");
    toastError("连接已断开");
    toastSuccess("已保存");
  });

  // The repeat at 3000 ms restarted the count; otherwise 已保存 would have left 1000 ms into this
  // wait.
  await wait(3999);
  expect(onScreen()).toEqual(["已保存", "连接已断开"]);
  await wait(1);
  expect(onScreen()).toEqual(["连接已断开"]);
});

it("waits while the pointer rests on a toast, then counts down in full", async () => {
  act(() => toastSuccess("成功"));
  await wait(3000);
  fireEvent.pointerEnter(screen.getByRole("status"));
  await wait(10_000);
  fireEvent.pointerLeave(screen.getByRole("status"));

  // A full 4000 ms runs again, not the 1000 that were left when the pointer came.
  await wait(3999);
  expect(onScreen()).toEqual(["成功"]);
  await wait(1);
  expect(onScreen()).toEqual([]);
});

it("closes a copied toast even when the clipboard refuses", async () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("denied"));
  act(() => toastError("磁盘已满"));

  fireEvent.click(screen.getByLabelText("复制这段提示"));
  // No time needs to pass, but the rejected write must settle before the toast closes.
  await wait(0);

  expect(write).toHaveBeenCalledWith("磁盘已满");
  expect(onScreen()).toEqual([]);
});
