import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, it } from "vitest";
import { ComponentEmptyState } from "./component-empty-state";

afterEach(cleanup);

const MIB = 2 ** 20;

it.each([
  [{}, "下载本机组件", undefined],
  [{ sizeHint: "172MB", progress: { done: MIB, total: MIB } }, "下载本机组件（约 172MB）", undefined],
  [{ busy: true, sizeHint: "172MB" }, "正在下载…", undefined],
  [{ busy: true, progress: { done: 16 * MIB, total: 64 * MIB } }, "正在下载…16.0 / 64.0 MB", "25"],
  [{ busy: true, progress: { done: 3 * MIB, total: 2 * MIB } }, "正在下载…3.0 / 2.0 MB", "100"],
  [{ busy: true, progress: { done: 12.5 * MIB, total: 0 } }, "正在下载…12.5 MB", "10"],
])("shows for %j the text %j and a bar at %s", (state, text, percent) => {
  const idle = {
    icon: "superres" as const,
    title: "",
    description: "",
    busy: false,
    progress: null,
    onDownload() {},
  };
  const { container } = render(<ComponentEmptyState {...idle} {...state} />);

  expect({
    text: container.textContent,
    percent: screen.queryByRole("progressbar")?.getAttribute("aria-valuenow"),
    disabled: screen.getByRole<HTMLButtonElement>("button").disabled,
  }).toEqual({ text, percent, disabled: "busy" in state });
});
