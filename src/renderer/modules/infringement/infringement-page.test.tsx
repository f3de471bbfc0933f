/*
 * Drives the whole infringement page through a fake API and checks the requests it sends, the
 * texts it shows and the address it ends at. Most tests start from openResults, which renders the
 * page at a workflow decision and opens the full-screen review; they then go on by button texts or
 * keys. Image names double as hashes in the expected requests, so "a" appears as sha256 "a" and on
 * screen as "a.png". Tests about timing hold replies back and release them in a chosen order.
 */
import { type FakeHandlers, installFakeApi, toastsShown } from "@kit/fake-api";
import { holdReplies } from "@kit/held-replies";
import { testFinding, testResult, testSummary } from "@kit/infringement-results";
import { PageVisibleContext } from "@renderer/lib/navigation/page-visibility";
import { newRunningTask } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import type { InfringementResultItem } from "@shared/types";
import { act, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { expect, it } from "vitest";
import { InfringementPage } from "./infringement-page";

/**
 * Hits share risk entry 1 unless told otherwise, so several of them form one group, "entry:1".
 */
const hit = (name: string, entryId = 1) =>
  testResult(name, { conclusion: "high", findings: [testFinding({ entryId })] });

// All three images are selected before the search narrows the view to the two cats. The selection
// must keep the hidden dog, while the group action must leave it out.
it("reviews only the filtered part of a group, and tells how much of a selection is hidden", async () => {
  const api = await openResults([hit("猫1"), hit("猫2"), hit("狗")]);
  await press("多选");
  await press("全选筛选结果");
  fireEvent.change(screen.getByPlaceholderText(/搜索文件名/), { target: { value: " 猫 " } });

  // The lookup matches the element's own text, and textContent then adds the nested note about the
  // hidden image.
  expect(screen.getByText("已选 3 张").textContent).toBe("已选 3 张（1 张被筛选隐藏）");
  await press("整组确认安全（2）");
  await press("确认安全");

  // One request carries the group key together with the hashes in view, so 狗 is not reviewed
  // although it belongs to the same group.
  expect(api.sent("infringement:review-group")).toEqual([
    { groupKey: "entry:1", sha256: ["猫1", "猫2"], review: "safe" },
  ]);
  screen.getByText("已复核 2/2");
  screen.getByText("导出可上架图（2）");
});

// The 2 in each button text is the size of the selection. Both images must go out in a single
// request, not in one request each.
it.each([
  ["确认安全（2）", "safe"],
  ["确认有风险（2）", "risk"],
])("%s marks the selection as %s", async (name, review) => {
  const api = await openResults([hit("a"), hit("b")]);
  for (const text of ["多选", "全选筛选结果", name]) await press(text);

  expect(api.sent("infringement:review")).toEqual([{ sha256: ["a", "b"], review }]);
});

// From a, "j" moves to b and "1" marks b safe, which brings up c. The repeated "1" and the "2"
// typed into the search field must do nothing, so c is still shown. "u" then resets b and returns
// to it.
it("walks the queue by keyboard, takes back the latest decision, and ignores a held key", async () => {
  const api = await openResults([hit("a"), hit("b"), hit("c"), testResult("干净")]);
  await press("复核队列");
  // The target matters: a key pressed in a text field is typing, not a decision.
  const type = (key: string, repeat = false, target: Element = document.body) =>
    act(async () => fireEvent.keyDown(target, { key, repeat }));

  await type("j");
  await type("1");
  await type("1", true);
  await type("2", false, screen.getByPlaceholderText(/搜索文件名/));
  screen.getByRole("article", { name: "c.png" });
  await type("u");

  expect(api.sent("infringement:review")).toEqual([
    { sha256: "b", review: "safe" },
    { sha256: "b", review: "unreviewed" },
  ]);
  screen.getByRole("article", { name: "b.png" });
  // The image without a hit is not in the queue, which leaves three, and b is the second.
  screen.getByText("第 2 / 3 张");
});

// The screen must not wait for the replies. "2" marks a as risk, "1" marks b safe, "u" takes b
// back and the last "2" marks b as risk, so c is shown while all four requests are still open.
it("applies each key to the image that is then shown, however late the reviews are answered", async () => {
  const reviews = holdReplies();
  const api = await openResults([hit("a"), hit("b"), hit("c")], { "infringement:review": reviews.handler });
  await press("复核队列");

  for (const key of ["2", "1", "u", "2"]) await act(async () => fireEvent.keyDown(document.body, { key }));
  screen.getByRole("article", { name: "c.png" });
  // Only the first request, the one for a, is answered, and it fails.
  await reviews.answer(0, new Error("磁盘已断开"));

  screen.getByRole("article", { name: "c.png" });
  // The failure puts a back among the undecided images while b stays decided. The queue is then a
  // and c, with c second, and the image on screen has not changed.
  screen.getByText("第 2 / 2 张");
  expect(api.sent("infringement:review")).toEqual([
    { sha256: "a", review: "risk" },
    { sha256: "b", review: "safe" },
    { sha256: "b", review: "unreviewed" },
    { sha256: "b", review: "risk" },
  ]);
});

// Two things compete for the view here: the replies for two opened batches, which arrive in
// reverse order, and a check that finishes while a batch is being looked at. The batch clicked
// last, b2, has to win over both.
it("shows the batch that was asked for last, and no finished check in its place", async () => {
  const batches = holdReplies();
  const batch = (batchId: string) => ({ ...testSummary([hit(batchId)]), batchId });
  installFakeApi({
    ...QUIET,
    "infringement:batches": () => ["b1", "b2"].map(batch),
    "infringement:batch": batches.handler,
    "infringement:last-summary": () => batch("new"),
    "infringement:run": () => ({ taskId: "t" }),
    "infringement:cost-preview": () => null,
    "import:scan-dropped": () => ({ files: [{ path: "/a.png", filename: "a.png" }], skippedFiles: [] }),
  });
  // The address names no run, so the page opens without a workflow decision.
  window.location.hash = "#/infringement";
  await act(async () => render(<InfringementPage />));
  const dataTransfer = { types: ["Files"], files: [new File([], "a.png")] };
  await act(async () => fireEvent.drop(screen.getByText("检测批次历史"), { dataTransfer }));
  // The page's tab carries the same text as the button that starts the check, hence the last
  // match.
  await act(async () => fireEvent.click(screen.getAllByText("开始检测").at(-1)!));
  await act(async () => fireEvent.click(screen.getByText("检测批次历史")));
  for (const row of screen.getAllByText("查看结果")) await act(async () => fireEvent.click(row));

  // Index 1 is the request for b2. The late reply for b1 must not replace it.
  await batches.answer(1, batch("b2"));
  await batches.answer(0, batch("b1"));
  await press("复核队列");
  // The id has to equal the taskId returned by the run handler, or the page would not take this as
  // its own check.
  const task = { ...newRunningTask("t", "infringement", 0), status: "finished" } as const;
  act(() => useTaskStore.setState({ tasks: { t: task }, results: { t: null } }));

  // The user is told where to find the new result instead of being moved to it.
  await waitFor(() => expect(toastsShown().at(-1)).toMatch(/可在「检测批次历史」中查看结果$/));
  screen.getByRole("article", { name: "b2.png" });
});

// The image has no findings, but it was not checked either. Each view must carry the warning, and
// the image must not count as fit for export, which leaves the button at 0 and disabled.
it("lets no view pass an unchecked image off as safe", async () => {
  await openResults([testResult("a", { conclusion: "not_checked", coverage: "none" })]);

  for (const view of ["按原因分组", "列表", "表格", "网格", "复核队列"]) {
    await press(view);
    within(screen.getByRole("dialog")).getByText(/不代表图片安全/);
  }
  expect(screen.getByText("导出可上架图（0）")).toHaveProperty("disabled", true);
});

// Each hit gets its own entry id, which makes 2000 separate groups.
it("draws only the groups in view", async () => {
  await openResults(Array.from({ length: 2000 }, (_, index) => hit(`${index}`, index)));

  expect(screen.getAllByText("展开图片").length).toBeLessThan(20);
});

// The export button counts a and b but not the hit c. Of these two, one copy fails, and the
// message must name both numbers.
it("asks for a folder each time, beginning at the last one, and counts the images that were not copied", async () => {
  const api = await openResults([testResult("a"), testResult("b"), hit("c")], {
    "dialog:pick-folder": () => "/new",
    "settings:get": () => ({ lastInfringementExportDir: "/last" }),
    "settings:set": (patch) => patch,
    "infringement:export-images": ({ outputDir }) => ({ copied: 1, failed: 1, outputDir }),
  });

  await press("导出可上架图（2）");

  // The chosen folder is stored for the next export, while the dialog itself began at the folder
  // stored before.
  await waitFor(() => expect(api.sent("settings:set")).toEqual([{ lastInfringementExportDir: "/new" }]));
  expect(api.sent("dialog:pick-folder")).toMatchObject([{ defaultPath: "/last" }]);
  expect(toastsShown()).toEqual([
    "error: 已导出 1 张图片，另有 1 张复制失败（已丢失、无法写入、检测后被修改，或已列入风险库）：/new",
  ]);
});

// The first attempt is refused, so the page must show the error and keep its address. The second
// succeeds and leads back to the run.
it("stays at a workflow's decision until the workflow has taken it", async () => {
  const api = await openResults([hit("a")], {
    "workflow:run-continue": () => {
      throw new Error("节点不在等待");
    },
  });
  // openResults leaves the full-screen review open; the button pressed next belongs to the page
  // behind it.
  await press("关闭 ✕");

  await press("完成复核并继续工作流");
  expect([toastsShown(), window.location.hash]).toEqual([["error: 节点不在等待"], DECISION]);

  // Replacing the handler in place lets the same rendered page try again.
  api.handlers["workflow:run-continue"] = () => {};
  await press("完成复核并继续工作流");
  expect(api.sent("workflow:run-continue").at(-1)).toEqual({ runId: "r1", nodeId: "n1" });
  expect(window.location.hash).toBe("#/workflow?runId=r1");
});

// The run and node are well formed but belong to the dedupe page. Without the visibility check,
// this page would load results for them.
it("takes no notice of another page's decision while it is hidden", async () => {
  const api = installFakeApi(QUIET);
  window.location.hash = "#/dedupe?runId=r1&nodeId=n1";

  await act(async () =>
    render(
      <PageVisibleContext value={false}>
        <InfringementPage />
      </PageVisibleContext>,
    ),
  );

  expect(api.sent("infringement:last-summary")).toEqual([]);
});

/**
 * This and the helpers below can stand after the tests, since test bodies run once the module has
 * been evaluated.
 */
const DECISION = "#/infringement?runId=r1&nodeId=n1";

/**
 * Plain answers to calls that the tests do not look into. They are spread first, so that a test
 * can override any of them.
 */
const QUIET: FakeHandlers = {
  "infringement:cloud-status": () => ({ configured: false, services: [] }),
  "risk:list": () => ({ items: [], total: 0 }),
  "fs:read-data-uri": () => "",
  "infringement:review": () => ({}),
  "infringement:review-group": () => ({}),
};

/**
 * Both ways of fetching a summary answer with the same items, so it makes no difference which one
 * the page uses. Handlers passed in come last and win.
 */
async function openResults(items: InfringementResultItem[], handlers: FakeHandlers = {}) {
  const summary = () => testSummary(items);
  const api = installFakeApi({
    ...QUIET,
    "infringement:last-summary": summary,
    "infringement:batch": summary,
    "workflow:run-status": () => null,
    ...handlers,
  });
  // The address must be set before rendering, because the page reads its decision from it.
  window.location.hash = DECISION;
  await act(async () => render(<InfringementPage />));
  await press("全屏复核");
  return api;
}

/**
 * Matches the full text of a button and throws unless exactly one fits, so "确认安全" does not hit
 * "确认安全（2）". The async act lets the resulting promises and renders settle.
 */
function press(text: string) {
  return act(async () => fireEvent.click(screen.getByText(text, { selector: "button" })));
}
