/*
 * Renders `useImagePicker` in a small page with real list and note state, and drives it by folder,
 * file dialog and drop. The scan requests are held back until a test answers them by number, so
 * scans can overlap and finish in a chosen order. What counts is the resulting list, note, busy
 * flag, toasts and the requests sent.
 */
import { installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { useScanStore } from "@renderer/stores/scan-store";
import type { ScanFolderResult } from "@shared/types";
import { act, renderHook } from "@testing-library/react";
import { useState } from "react";
import { describe, expect, it } from "vitest";
import type { PreviewItem, SkippedInfo } from "./intake";
import { type PickMode, type UseImagePickerOptions, useImagePicker } from "./use-image-picker";

type Options = Partial<UseImagePickerOptions<PreviewItem>>;

/** A scan that found one file for each letter. */
function found(letters: string, skipped = 0): ScanFolderResult {
  // `skippedFiles` gets a single entry however large `skipped` is, so a note's count and the
  // length of its detail can differ.
  return {
    files: [...letters].map((path) => ({ path, filename: path, relPath: path, sizeBytes: 1 })),
    skippedUnsupported: skipped,
    skippedFiles: skipped ? [{ filename: `${letters}.txt`, reason: "unsupported" }] : [],
  };
}

/**
 * The picker writes through updater functions, so the page needs real state for them to run on; a
 * plain spy would not show how overlapping results combine.
 */
function usePage(options: Options) {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [note, setSkipped] = useState<SkippedInfo | null>(null);
  const own = {
    name: "入库",
    folderTitle: "来源",
    toItem: (file: PreviewItem) => file,
    setItems,
    setSkipped,
  };
  // The test's options are spread last and so win over the page's own.
  return { list: items.map((item) => item.path).join(""), note, ...useImagePicker({ ...own, ...options }) };
}

function openPage(options: Options = {}) {
  // One queue serves all the scan channels: an answer's index is the order in which the scans were
  // asked for, whatever their kind.
  const scans = holdReplies();
  const api = installFakeApi({
    "dialog:pick-folder": () => "/folder",
    "dialog:pick-images": () => ["/picked"],
    "import:scan-folder": scans.handler,
    "import:scan-dropped": scans.handler,
    "removebg:scan-folder": scans.handler,
    "remote:invoke": scans.handler,
  });
  const { result: page, rerender } = renderHook(usePage, { initialProps: options });
  const ways = {
    folder: () => page.current.pickFolder(),
    files: () => page.current.pickImages(),
    drop: () => page.current.addFromDrop([new File([], "/dropped")]),
  };
  // The promise of the pick is deliberately not awaited: it settles only once the scan is
  // answered, and the test has yet to do that.
  const start = (mode: PickMode) => act(async () => void ways[mode]());
  // Counts only the scans that `takeIn` itself starts, so a test that also calls `start` would
  // answer the wrong ones.
  let scansDone = 0;
  async function takeIn(mode: PickMode, result: ScanFolderResult | Error) {
    await start(mode);
    await scans.answer(scansDone++, result);
  }
  return { api, page, rerender, start, finish: scans.answer, takeIn };
}

describe("overlapping scans", () => {
  // Scan 0 finds "ab" and scan 1 "cb"; b is in both and must appear once. A folder voids what
  // started before it, so drop then folder leaves "cb" in either order. A drop voids nothing:
  // after a folder it adds c to "ab", but if it lands first, the folder's result then replaces it
  // and leaves "ab".
  it.each<[PickMode, PickMode, number[], string]>([
    ["drop", "drop", [0, 1], "abc"],
    ["drop", "drop", [1, 0], "cba"],
    ["drop", "folder", [0, 1], "cb"],
    ["drop", "folder", [1, 0], "cb"],
    ["folder", "drop", [0, 1], "abc"],
    ["folder", "drop", [1, 0], "ab"],
  ])("%s, then %s, finishing as %j, leave %s", async (first, second, order, list) => {
    const { page, start, finish } = openPage();
    await start(first);
    await start(second);

    for (const scan of order) {
      // Holds before the second answer too: a voided scan still counts as pending until it
      // settles.
      expect(page.current.busy).toBe(true);
      await finish(scan, found(scan === 0 ? "ab" : "cb"));
    }
    expect(page.current).toMatchObject({ list, busy: false });
  });

  it("drops what was in flight when the page was cleared, and reports only a failure", async () => {
    const { page, start, finish } = openPage();
    await start("folder");
    await start("drop");
    // Only the generation moves here. Both scans stay pending, their results are discarded on
    // arrival, and a rejection still passes through to a toast.
    page.current.invalidatePending();

    await finish(0, found("a", 1));
    await finish(1, new Error("磁盘已断开"));
    expect(page.current).toMatchObject({ list: "", note: null, busy: false });
    expect(toastsShown()).toEqual(["error: 磁盘已断开"]);
  });

  it("is announced, and can be cancelled without waiting for the answer", async () => {
    const { page, start, finish } = openPage();
    await start("folder");
    const [scan] = useScanStore.getState().scans;

    // Cancelling settles the wait at once, so the page is idle although scan 0 is unanswered. Its
    // late answer below finds nobody waiting.
    await act(async () => scan!.cancel());
    expect([page.current.busy, useScanStore.getState().scans]).toEqual([false, []]);
    await start("folder");
    await finish(0, found("a"));
    await finish(1, found("b"));

    expect(page.current.list).toBe("b");
  });

  it("opens no second dialog during a pick, and opens one again after it failed", async () => {
    const { api, start, finish } = openPage();
    // The scan is left unanswered, which keeps the first pick open: a pick lasts from its dialog
    // to the end of its scan.
    await start("folder");
    await start("files");
    expect(api.sent("dialog:pick-images")).toEqual([]);

    await finish(0, new Error("文件夹不存在"));
    await start("files");
    expect(api.sent("dialog:pick-images")).toEqual([{ title: "选择图片（可多选）" }]);
  });
});

it.each<[PickMode, number, string]>([
  ["folder", 2, "文件夹中没有有效图片，跳过 2 个不支持/超限文件"],
  ["folder", 0, "文件夹中没有受支持的图片"],
  ["files", 2, "所选图片中没有可用的，跳过 2 个不支持/超限文件"],
  ["files", 0, "所选文件中没有受支持的图片"],
  ["drop", 2, "没有可以添加的图片：跳过 2 个不支持/超限文件"],
  ["drop", 0, "没有可以添加的图片"],
])("keeps list and note when a %s scan finds nothing and skips %i", async (mode, skipped, text) => {
  const { page, takeIn } = openPage();
  // Gives the page a list and a note to lose; the empty scan that follows must touch neither.
  await takeIn("drop", found("a", 1));
  await takeIn(mode, found("", skipped));

  expect(page.current).toMatchObject({ list: "a", note: { prefix: "拖入跳过", count: 1 } });
  expect(toastsShown()).toEqual(["success: 入库：已添加 1 张图片", `error: ${text}`]);
});

it("names the subfolder that holds the images where the folder itself has none", async () => {
  const { takeIn } = openPage();
  // One file was skipped as well, yet the hint about the subfolder takes precedence over the
  // count.
  await takeIn("folder", { ...found("", 1), folderWithImages: "可上架" });

  expect(toastsShown()).toEqual(["error: 图片在里面一层的「可上架」文件夹，请直接选择它"]);
});

it("adds up the note until a folder replaces it, even where the folder adds to the list", async () => {
  const { page, takeIn } = openPage({ folderMode: "append" });
  await takeIn("files", found("a", 2));
  await takeIn("drop", found("b"));
  await takeIn("drop", found("c", 3));
  // 2 from the files and 3 from the second drop; the drop between them skipped nothing and leaves
  // the note as it was.
  expect(page.current.note).toEqual({
    prefix: "累计跳过",
    count: 5,
    detail: ["a.txt", "c.txt"].map((filename) => ({ filename, label: "格式不支持" })),
  });

  // Only d is new: its double and the a already listed are dropped, so "abc" becomes "abcd". The
  // folder's own empty note replaces the sum of 5.
  await takeIn("folder", found("dda"));
  expect(page.current).toMatchObject({ list: "abcd", note: null });
});

it("lets the page word the results, with its options as they are when the scan ends", async () => {
  const { rerender, start, finish } = openPage();
  await start("folder");
  // Comes after the scan has started, so these callbacks are used only if the options are read
  // when the result arrives.
  rerender({
    messages: { loaded: (count) => `共 ${count} 张` },
    onScanned: ({ folder }) => `，来自 ${folder}`,
    // True takes over the error, which is why the second, empty scan adds no toast to the one
    // expected below.
    onEmpty: () => true,
  });
  await finish(0, found("ab"));
  await start("folder");
  await finish(1, found(""));

  expect(toastsShown()).toEqual(["success: 共 2 张，来自 /folder"]);
});

it("asks for nothing while the page is blocked", async () => {
  const { api, start } = openPage({ blocked: () => "任务进行中" });
  for (const mode of ["folder", "files", "drop"] as const) await start(mode);

  // The refusal comes before the dialog, so not even that request goes out.
  expect(api.calls).toEqual([]);
  expect(toastsShown()).toEqual(Array(3).fill("error: 任务进行中"));
});

it("stays quiet about a cancelled dialog and a drop without paths", async () => {
  const { api, page, start } = openPage();
  Object.assign(api.handlers, { "dialog:pick-folder": () => null, "dialog:pick-images": () => [] });
  await start("folder");
  await start("files");
  // A file with no path is filtered out and the call returns before any scan, so it can be awaited
  // directly.
  await page.current.addFromDrop([new File([], "")]);

  expect(api.calls.map((call) => call.channel)).toEqual(["dialog:pick-folder", "dialog:pick-images"]);
  expect(toastsShown()).toEqual([]);
});

it.each<[PickMode, Options["scan"], string, unknown]>([
  ["folder", {}, "remote:invoke", { channel: "import:scan-folder", args: [{ folder: "/folder" }] }],
  ["folder", { localScanWhenRemote: true }, "import:scan-folder", { folder: "/folder" }],
  ["folder", { folderChannel: "removebg:scan-folder" }, "removebg:scan-folder", { folder: "/folder" }],
  [
    "drop",
    { firstSubdirFallback: true },
    "import:scan-dropped",
    { paths: ["/dropped"], firstSubdirFallback: true },
  ],
])("on a partner machine sends a %s scan with %j to %s", async (mode, scan, channel, argument) => {
  const { api, start } = openPage({ scan: { isRemote: true, ...scan } });
  useRemoteStore.setState({ status: remoteStatus("remote") });
  await start(mode);

  // The last call is the scan, since a folder pick asks for the dialog first. `toEqual` ignores
  // the options that are passed as undefined.
  expect(api.calls.at(-1)).toEqual({ channel, args: [argument] });
});
