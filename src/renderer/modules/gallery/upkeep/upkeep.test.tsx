/*
 * Tests the inventory, the trash, the tools menu and the prompts dialog through what a user sees
 * and clicks. A fake API answers the requests and records them, so a test can check both the
 * screen and what was sent. Tasks are finished by writing to the task store directly.
 */
import { clickButtons } from "@kit/clicks";
import { type FakeHandlers, installFakeApi, remoteStatus, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { newRunningTask } from "@renderer/stores/task-core";
import { putTask, useTaskStore } from "@renderer/stores/task-store";
import { AppError } from "@shared/errors";
import type { SyncResolutions } from "@shared/types";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { SyncPanel } from "./inventory/sync-panel";
import { MoreMenu } from "./more-menu";
import { EntityPromptsDialog } from "./prompts-dialog";
import { TrashPanel } from "./trash/trash-panel";

/**
 * The message is the same in both, but only the second carries the code E_TASK_RUNNING. With it a
 * piece of a registration is tried again, while the plain error ends the run.
 */
const refuse = () => Promise.reject(new Error("有长任务执行中"));
const busy = () => Promise.reject(new AppError("E_TASK_RUNNING", "有长任务执行中"));
const noImages = () => ({ items: [], total: 0 });

describe("the inventory", () => {
  const found = (relPath: string, seq: number) => ({
    relPath,
    parsed: { storeCode: "A", categoryCode: "T", groupCode: null, seq },
  });
  // 2 missing of 10 is less than half, so removal is proposed too: 2 removals, 2 registrations and
  // 1 move make 5 ticks. The scan date lies far before the test's own scan, which matters when the
  // report is offered as an earlier one.
  const REPORT = {
    archivedCount: 10,
    missing: [1, 2].map((imageId) => ({ imageId, name: `丢${imageId}`, filePath: "x" })),
    unregistered: [found("a.png", 1), found("b.png", 2)],
    moved: [{ imageId: 3, name: "移3", oldRelPath: "x", newRelPath: "y" }],
    copies: [{ relPath: "c.png", name: "移3" }],
    nonStandard: ["草稿.png"],
    damaged: [],
    scannedAt: "2020-01-01T00:00:00.000Z",
  };
  const OUTCOME = {
    removed: 1,
    registered: 1,
    updated: 1,
    trashed: 0,
    renamed: [{ from: "A_1", to: "A_9" }],
    failed: [{ item: "b.png", error: "哈希重复" }],
  };

  // Brings the panel to the end of a scan. With focus paths the start button isn't clicked,
  // because the panel then scans by itself. The task id must equal the one that sync:full-scan
  // returns, or the panel wouldn't take the end for its own. An undefined result stands for one
  // that got lost.
  async function scan(focusPaths: string[], result: unknown, handlers: FakeHandlers = {}) {
    const api = installFakeApi({
      "sync:full-scan": () => ({ taskId: "t" }),
      "sync:apply": () => OUTCOME,
      "images:list": noImages,
      ...handlers,
    });
    const onClose = vi.fn();
    await act(async () => render(<SyncPanel focusPaths={focusPaths} onClose={onClose} />));
    if (focusPaths.length === 0) await clickButtons("开始盘点");
    const task = { ...newRunningTask("t", "sync", 0), status: "finished" as const };
    act(() => useTaskStore.setState({ tasks: { t: task }, results: { t: result } }));
    return { ...api, onClose };
  }

  it("asks before removing records, keeps the ticks after a refusal, and shows what came of it", async () => {
    const api = await scan([], REPORT, { "sync:apply": refuse });
    // Takes one of the 5 proposed ticks away, which leaves the 4 that the button names.
    fireEvent.click(await screen.findByRole("checkbox", { name: /丢1/ }));
    await clickButtons("执行处理（4 项）");
    // Nothing may be sent before the removal is confirmed.
    expect(api.sent("sync:apply")).toEqual([]);
    await clickButtons("移除 1 条记录并执行");
    api.handlers["sync:apply"] = () => OUTCOME;
    await clickButtons("执行处理（4 项）", "移除 1 条记录并执行");

    // Index 1 is the second request, after the refused one. It still lacks record 1, so the ticks
    // outlived the refusal.
    expect(api.sent("sync:apply")[1]).toEqual({
      removeMissing: [2],
      registerUnregistered: ["a.png", "b.png"],
      updateMoved: [3],
      trashCopies: [],
    });
    // The second toast is an error although the run went through, because one file failed.
    expect(toastsShown()).toEqual([
      "error: 有长任务执行中",
      "error: 同步完成：移除 1，补录 1，更新路径 1，其中 1 个换了新货号；1 个处理失败",
    ]);
    expect(screen.getAllByRole("listitem").map((line) => line.textContent)).toEqual([
      "A_1 → A_9",
      "b.png：哈希重复",
    ]);
  });

  // Of the two restored files only b.png is among the unregistered ones, hence one tick. The other
  // has a non-standard name and gets the hint to rename it.
  it("after a restore proposes and registers only the restored files", async () => {
    const api = await scan(["b.png", "草稿.png"], REPORT);
    await screen.findByRole("button", { name: "执行处理（1 项）" });
    screen.getByText(/需手动改名后补录/);

    // Ticks a removal on purpose: the button for restored files must send none.
    fireEvent.click(screen.getByRole("checkbox", { name: /丢1/ }));
    await clickButtons("补录恢复的文件（1）");

    expect(api.sent("sync:apply")).toEqual([
      { removeMissing: [], registerUnregistered: ["b.png"], updateMoved: [] },
    ]);
  });

  // 2 missing of 3 is more than half, so the 2 removals are not ticked. 2 registrations and 1 move
  // remain, and ticking all missing ones by hand brings 5.
  it("proposes no removal when most designs are missing, and leaves it to the seller", async () => {
    await scan([], { ...REPORT, archivedCount: 3 });
    await screen.findByText("图库的 3 张图片中，有 2 张不在这个文件夹里");
    screen.getByRole("button", { name: "执行处理（3 项）" });

    const [selectAllMissing] = screen.getAllByRole("button", { name: "全选" });
    await act(async () => fireEvent.click(selectAllMissing as HTMLElement));

    screen.getByRole("button", { name: "执行处理（5 项）" });
  });

  describe("with many found files", () => {
    // The last has the first one's item code.
    const unregistered = [...Array(30).keys()].map((index) => found(`${index}.png`, index % 29));
    const report = { ...REPORT, missing: [], moved: [], unregistered };
    const registered = (api: { sent: (channel: "sync:apply") => unknown[] }) =>
      api.sent("sync:apply").map((choices) => (choices as SyncResolutions).registerUnregistered);
    const applied = ({ registerUnregistered: paths }: SyncResolutions) => ({
      ...OUTCOME,
      registered: paths.length,
      renamed: [],
      failed: [],
    });

    // The lengths are 13, 12, 12 and 5, because the second piece is refused as busy and sent
    // again. The first has 13 files since 0.png and 29.png share a code and must not be separated.
    it("registers them in pieces, those with one item code together, and lets a tool go first", async () => {
      const replies = [applied, busy, applied, applied];
      // Replies are used up in order, so a fifth request would find none and fail.
      const api = await scan([], report, { "sync:apply": (choices) => replies.shift()!(choices) });
      await screen.findByText("未登记文件（30）");
      // Switched on only after findByText, which itself waits with timers. They let the pause
      // before the repeated piece pass at once.
      vi.useFakeTimers();
      onTestFinished(() => void vi.useRealTimers());

      await clickButtons("执行处理（30 项）");
      screen.getByText("已处理 13 / 30");
      await act(() => vi.advanceTimersByTimeAsync(5000));

      expect(registered(api).map((paths) => paths.length)).toEqual([13, 12, 12, 5]);
      expect(registered(api)[0]).toEqual(expect.arrayContaining(["0.png", "29.png"]));
      // Registrations add up over the pieces, 13 + 12 + 5. The other two counts stay at 1,
      // although each accepted reply names 1.
      screen.getByText("移除记录 1 · 补录 30 · 更新路径 1");
    });

    // The first reply is held back while the run is stopped, closed or left alone. After a stop or
    // a close, a further request would succeed and raise the count, so 13 registered and 17 left
    // show that none was sent.
    it.each([
      ["a stop", () => clickButtons("停止"), applied],
      ["the close of the panel", () => clickButtons("关闭"), applied],
      ["a failure", async () => {}, refuse],
    ])("reports after %s what was registered, and what was not", async (_end, act, reply) => {
      const replies = holdReplies();
      const api = await scan([], report, { "sync:apply": replies.handler });
      await screen.findByText("未登记文件（30）");
      await clickButtons("执行处理（30 项）");
      // The function from the table, which hides the imported act here.
      await act();
      api.handlers["sync:apply"] = reply;
      await replies.answer(0, applied(api.sent("sync:apply")[0] as SyncResolutions));

      screen.getByText("还有 17 个文件没有补录");
      screen.getByText("移除记录 1 · 补录 13 · 更新路径 1");
    });
  });

  it("keeps a report after a click beside it", async () => {
    const { onClose } = await scan([], REPORT);
    await screen.findByText("未登记文件（2）");

    fireEvent.click(document.querySelector("[data-backdrop]")!);

    expect(onClose).not.toHaveBeenCalled();
  });

  // The stored report is from 2020 and so older than the request. It is dropped, and the user is
  // asked to scan again.
  it("does not pass an earlier report off as that of a scan whose result was lost", async () => {
    await scan([], undefined, { "sync:last-report": () => REPORT });

    await waitFor(() => expect(toastsShown()).toEqual(["error: 盘点已完成，但没有收到结果，请重新盘点"]));
    screen.getByText("开始盘点");
  });
});

describe("the trash", () => {
  // The id doubles as the file name, so a request can be compared with what a row shows. With
  // trashedAt null the rows fall back to mtime.
  const entry = (id: string, bucket = "delete-1") => ({
    id,
    bucket,
    filename: id,
    kind: "delete",
    date: bucket,
    sizeBytes: 1,
    mtime: "2026-01-01T00:00:00Z",
    trashedAt: null,
  });
  // c.png belongs to the first bucket but arrives on the second page, so it must move up beside
  // a.png.
  const ENTRIES = [entry("a.png"), entry("b.png", "delete-2"), entry("c.png")];
  // total and totalBytes describe the whole trash, whichever page is asked for.
  const twoAtATime = ({ offset = 0 }) => ({
    entries: ENTRIES.slice(offset, offset + 2),
    total: 3,
    totalBytes: 2048,
    hasMore: offset === 0,
  });

  async function openTrash(handlers: FakeHandlers, onOpenSync = (_paths: string[]) => {}) {
    const api = installFakeApi({ "trash:list": twoAtATime, ...handlers });
    await act(async () => render(<TrashPanel onOpenSync={onOpenSync} onClose={() => {}} />));
    return api;
  }

  it("adds a later page to its buckets, and destroys only what its question named", async () => {
    const api = await openTrash({ "trash:purge": () => ({ deleted: 0, failed: [{ error: "被占用" }] }) });
    await clickButtons("加载更多");
    expect(screen.getAllByText(/\.png$/).map((name) => name.textContent)).toEqual([
      "a.png",
      "c.png",
      "b.png",
    ]);

    // Cancels the question for all, then purges the first row and confirms it, then opens the
    // question for all again. By then the first page has been read anew, yet the question still
    // names 3 files.
    await clickButtons("清空回收站", "取消", "彻底删除", "彻底删除", "清空回收站");
    screen.getByText(/全部 3 项文件（2.0 KB）/);
    await clickButtons("清空回收站");

    expect(api.sent("trash:purge")).toEqual([{ ids: ["a.png"] }, { all: true }]);
    // Nothing was deleted in either purge, so no success is reported.
    expect(toastsShown()).toEqual(Array(2).fill("error: 部分文件删除失败：被占用"));
  });

  // The click during the task sends nothing. The two list requests are the one at opening and the
  // one after the task's end.
  it("waits for a running task, lists again after it, and offers no next step for a failed restore", async () => {
    const api = await openTrash({
      "trash:restore": () => ({ restored: 0, failed: [{ error: "文件不存在" }] }),
    });
    const task = newRunningTask("t", "import", 0);
    act(() => putTask(task));
    await clickButtons("恢复");
    await act(async () => putTask({ ...task, status: "finished" }));
    expect([api.sent("trash:restore").length, api.sent("trash:list").length]).toEqual([0, 2]);

    await clickButtons("恢复");

    // A restore that put nothing back must not lead to the inventory.
    expect([toastsShown(), screen.queryByText("去盘点并补录")]).toEqual([
      ["error: 恢复失败：文件不存在"],
      null,
    ]);
  });

  it("hands all restored designs to the inventory, and not only the last", async () => {
    const onOpenSync = vi.fn();
    await openTrash(
      {
        "trash:restore": ({ ids }) => ({
          restored: 1,
          failed: [],
          restoredPaths: ids,
          needsManualImport: [],
        }),
      },
      onOpenSync,
    );
    for (const row of [0, 1]) {
      // Looked up anew in each round, because the list is read again after the first restore. The
      // fake doesn't remove the file, so row 1 is still b.png.
      const button = screen.getAllByRole("button", { name: "恢复" }).at(row) as HTMLElement;
      await act(async () => fireEvent.click(button));
    }

    await clickButtons("去盘点并补录");

    expect(onOpenSync).toHaveBeenCalledWith(["a.png", "b.png"]);
  });

  // A failed read has no entries either, so the state must tell it from an empty trash.
  it("does not call a trash empty that it could not read", async () => {
    await openTrash({ "trash:list": refuse });
    expect([toastsShown(), screen.queryByText("暂无已删除文件")]).toEqual([
      ["error: 读取回收站失败：有长任务执行中"],
      null,
    ]);
  });
});

it("leaves to the host what changes its library", () => {
  installFakeApi();
  useRemoteStore.setState({ status: remoteStatus("remote") });
  render(<MoreMenu compact={false} onOpenPanel={() => {}} onOpenSummary={() => {}} />);

  fireEvent.keyDown(screen.getByRole("button"), { key: "Enter" });

  // The glossary and the last summary change nothing in the library, so they are missing from this
  // list.
  const disabled = screen.getAllByRole("menuitem").filter((item) => item.hasAttribute("data-disabled"));
  expect(disabled.map(({ title }) => title)).toEqual([
    "协作模式下请在主机操作批量补充元信息",
    "协作模式下请在主机操作同步盘点",
    "协作模式下请在主机操作回收站",
  ]);
});

it("copies a prompt's text without opening its row, and leads to its editor", async () => {
  installFakeApi({ "entity-prompts:list": () => [{ id: 1, title: "水彩", content: "a dog\nwatercolor" }] });
  const writeText = vi.fn();
  // Replaces the clipboard with a stub that records the text, line break included.
  Object.defineProperty(navigator, "clipboard", { value: { writeText }, configurable: true });
  await act(async () =>
    render(<EntityPromptsDialog entityType="group" entityId={3} entityName="小狗" onClose={() => {}} />),
  );

  await clickButtons("复制", /^前往/);

  // The text is absent from the screen, which shows that copying left the row folded.
  expect([writeText.mock.calls, screen.queryByText(/watercolor/)]).toEqual([[["a dog\nwatercolor"]], null]);
  expect(location.hash).toBe("#/settings?edit=group&groupId=3");
});

it("says that there are no prompts only once they have been read", async () => {
  const api = installFakeApi({ "entity-prompts:list": refuse });
  await act(async () =>
    render(<EntityPromptsDialog entityType="group" entityId={3} entityName="小狗" onClose={() => {}} />),
  );
  // After a failure there is no list, so the dialog may not claim that it is empty. The retry then
  // reads an empty one, and only now does the sentence appear.
  expect(screen.queryByText("该分组还没有提示词")).toBeNull();

  api.handlers["entity-prompts:list"] = () => [];
  await clickButtons("重新加载");

  expect(screen.getByText("该分组还没有提示词")).toBeTruthy();
});
