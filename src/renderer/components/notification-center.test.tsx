/*
 * Drives the bell and its panel against the real toast store: errors are pushed into the store,
 * then the badge, the dialog and the stored lists are checked. Each test starts with the component
 * already rendered.
 */
import { installFakeApi } from "@kit/fake-api";
import { toastError, useToastStore } from "@renderer/stores/toast-store";
import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { beforeEach, expect, it } from "vitest";
import { NotificationCenter } from "./notification-center";

beforeEach(() => {
  installFakeApi();
  render(<NotificationCenter compact />);
});

const badge = () => screen.getByLabelText("通知").textContent;
const openPanel = () => fireEvent.click(screen.getByLabelText("通知"));
const click = (text: string) => fireEvent.click(screen.getByText(text));

/**
 * One `act` spans the whole batch, so React has rendered the new count before the badge is read.
 */
function pushErrors(count: number): void {
  act(() => {
    for (let index = 0; index < count; index++) toastError(`错误 ${index}`);
  });
}

it("counts a new entry although the history is full", () => {
  // One more than the history keeps. From here its length stays at 500, so a count based on length
  // would miss the next entry.
  pushErrors(501);
  expect(badge()).toBe("9+");
  openPanel();
  click("关闭");
  expect(badge()).toBe("");

  pushErrors(1);

  expect(badge()).toBe("1");
  expect(useToastStore.getState().history).toHaveLength(500);
});

it("clears after a confirmation, and counts the next entry", () => {
  pushErrors(2);
  openPanel();
  click("清空");
  const confirmation = within(screen.getByRole("dialog", { name: "清空通知历史？" }));
  confirmation.getByText(/^将清除全部 2 条通知记录，且无法恢复。/);
  fireEvent.click(confirmation.getByText("清空"));
  screen.getByText("暂无通知。操作结果与错误提示会在这里留档。");
  // Clearing empties the history only; the two toasts are still there.
  expect(useToastStore.getState().toasts).toHaveLength(2);

  pushErrors(1);

  expect(badge()).toBe("1");
});
