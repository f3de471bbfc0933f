import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { Tooltip } from "./tooltip";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it("opens only after the pointer has rested for the whole delay, stays, and closes at once", async () => {
  vi.useFakeTimers();
  render(<Tooltip text="提示">触发</Tooltip>);
  const trigger = screen.getByText("触发");
  const isOpenAfter = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms));
    return screen.queryByRole("tooltip", { hidden: true }) !== null;
  };

  fireEvent.pointerEnter(trigger);
  expect(await isOpenAfter(299)).toBe(false);
  fireEvent.pointerLeave(trigger);
  fireEvent.pointerEnter(trigger);
  fireEvent.pointerMove(trigger);
  expect(await isOpenAfter(299)).toBe(false);
  expect(await isOpenAfter(1)).toBe(true);
  expect(await isOpenAfter(5000)).toBe(true);
  fireEvent.pointerLeave(trigger);
  expect(await isOpenAfter(0)).toBe(false);
});
