/*
 * Checks the intake components by what a user sees and presses: texts, labels, roles and toasts.
 * Each test that renders installs its own fake api first, so a request from the component is
 * answered by that test's handler.
 */
import { installFakeApi, toastsShown } from "@kit/fake-api";
import { formatFileSize } from "@renderer/lib/format/file-size";
import { AppError } from "@shared/errors";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { EmptyState, PathChip, PreviewCard, SkippedInfoTag } from "./index";

it("gives sizes in kilobytes below a megabyte", () => {
  // 1536 / 1024 gives 1.5, and 1,048,576 is exactly 1024 × 1024, which already counts as a
  // megabyte.
  expect([0, 1536, 1_048_576].map(formatFileSize)).toEqual(["0.0 KB", "1.5 KB", "1.00 MB"]);
});

// The first path ends in a separator, which leaves an empty last part to skip. The second has no
// named part at all, so the whole path serves as the name.
it.each([
  ["D:\\印花\\夏季\\", "夏季"],
  ["//", "//"],
])("names the folder %s by %s, and says why it does not open", async (path, name) => {
  const api = installFakeApi({ "app:open-path": () => Promise.reject(new Error("文件夹不存在或已被移动")) });
  render(<PathChip path={path} />);
  fireEvent.click(screen.getByRole("button", { name: `在文件夹中打开：${name}` }));

  await waitFor(() => expect(toastsShown()).toEqual(["error: 文件夹不存在或已被移动"]));
  // The path goes out unchanged, trailing separator included; only the label is shortened.
  expect(api.sent("app:open-path")).toEqual([{ path }]);
});

it.each([
  ["E_FS_NOT_FOUND", "文件已丢失"],
  ["E_UNKNOWN", "无法预览"],
] as const)("shows a picture that fails with %s as %s, not as loading", async (code, text) => {
  installFakeApi({ "fs:read-data-uri": () => Promise.reject(new AppError(code, "读不出来")) });
  // The async `act` lets the rejected read settle, so the card is past its loading text when it is
  // checked.
  await act(async () => render(<PreviewCard item={{ path: "/a.png", filename: "a.png", sizeBytes: 0 }} />));

  expect(screen.getByRole("figure").textContent).toBe(`${text}a.png0.0 KB`);
  expect(toastsShown()).toEqual([]);
});

it("picks a folder once for each click on the box, unless the box offers a choice", () => {
  installFakeApi();
  const onPickFolder = vi.fn();
  const { rerender } = render(<EmptyState onPickFolder={onPickFolder} />);
  fireEvent.click(screen.getByText("点击选择图片文件夹"));
  // This click bubbles from the button to the box; handlers on both would count it twice.
  fireEvent.click(screen.getByRole("button", { name: "选择文件夹" }));

  rerender(<EmptyState onPickFolder={onPickFolder} onPickImages={() => {}} />);
  fireEvent.click(screen.getByRole("button", { name: "选择图片（可多选）" }));
  expect(onPickFolder).toHaveBeenCalledTimes(2);
});

// 57 files with 50 details: ten are listed and 57 − 10 = 47 remain, so the remainder follows
// `count` and not the number of details.
it.each([
  [57, 50, `被跳过的文件（57）${"a（坏）".repeat(10)}另有 47 个未列出`],
  [3, 3, `被跳过的文件（3）${"a（坏）".repeat(3)}`],
])("lists at most ten of %i skipped files", async (count, details, text) => {
  installFakeApi();
  const detail = Array(details).fill({ filename: "a", label: "坏" });
  const { container } = render(<SkippedInfoTag info={{ prefix: "拖入跳过", count, detail }} />);
  fireEvent.pointerEnter(screen.getByLabelText("查看被跳过的文件"));

  expect(container.textContent).toBe(`（拖入跳过 ${count} 个不支持/超限文件）`);
  expect((await screen.findByRole("tooltip", {}, { timeout: 10_000 })).textContent).toBe(text);
});
