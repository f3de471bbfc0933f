/*
 * Tests the labels page as a whole, through its controls and against a fake API whose handlers a
 * test can swap midway. `openPage` renders the page and makes its route the active one; leaving
 * for the gallery and coming back loads the labels again. A promise from `deferred` holds an
 * answer back so that a test can act while a request is under way, and `endRun` writes the end of
 * a task straight into the task store.
 */
import { type FakeHandlers, installFakeApi, toastsShown } from "@kit/fake-api";
import { testLabel } from "@kit/labels";
import { useActivePageStore } from "@renderer/stores/active-page-store";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useTaskStore } from "@renderer/stores/task-store";
import type { CapabilityStatus, LabelWithCount, TaskInfo } from "@shared/types";
import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { describe, expect, it } from "vitest";
import { LabelsPage } from "./labels-page";

const DOG = testLabel({ id: 1, name: "狗", textPrompt: "a dog" });
const CAT = testLabel({ id: 2, name: "猫" });

describe("the list", () => {
  it("draws fifty rows at a time, and starts again when the order changes", async () => {
    await openPage(Array.from({ length: 120 }, (_, id) => testLabel({ id, name: `标签${id}` })));

    // Of 120 labels the first 50 are drawn, which leaves 70. One more step makes 100, and a new
    // order goes back to 50.
    fireEvent.click(screen.getByText("显示更多（还有 70 个）"));
    expect(rowTexts()).toHaveLength(100);
    screen.getByText("100 / 120 个标签");

    type(screen.getByTitle("排序方式"), "name-asc");
    expect(rowTexts()).toHaveLength(50);
  });

  it("does not pass a failed load off as a library without labels", async () => {
    const api = await openPage([], { "labels:list": refuse });
    // The text for an empty library may appear only after a load has succeeded, as it does further
    // down once the handler answers with an empty list.
    expect(screen.queryByText("还没有标签")).toBeNull();

    api.handlers["labels:list"] = () => [];
    await press("重新加载标签");

    screen.getByText("还没有标签");
    expect(toastsShown()).toEqual(["error: 不行"]);
  });

  it("reloads when the user comes back, and ignores an answer that a newer one has overtaken", async () => {
    const slow = deferred();
    const api = await openPage([], { "labels:list": () => slow.promise });

    // The first load still hangs on `slow`. The second is answered at once with the cat, and the
    // dog that arrives last must not replace it.
    api.handlers["labels:list"] = () => [CAT];
    await goTo("gallery");
    await goTo("labels");
    await act(async () => slow.resolve([DOG]));

    expect(rowTexts()).toEqual([expect.stringContaining("猫")]);
  });

  it("follows a change of model without a reload", async () => {
    const api = await openPage([DOG, CAT]);
    // The cat has no description. With a model for English only it still waits to be taught; once
    // Chinese is supported it is counted with the one-sentence labels, so 1 becomes 2.
    screen.getByText("0 个标签已有示例 · 1 个一句话 · 1 个待教");

    act(() => useCapabilityStore.getState().applyRemote(capabilities("cloud-aliyun", ["zh", "en"])));
    await press(/AI 自动打标/);

    screen.getByText("0 个标签已有示例 · 2 个一句话");
    screen.getByText(/按调用计费/);
    // Still the one load from the start: the new texts come from the capability store alone.
    expect(api.sent("labels:list")).toHaveLength(1);
  });
});

describe("editing", () => {
  it("creates a label once, however often Enter is pressed, and asks how to teach it", async () => {
    const labels = [DOG];
    const created = deferred();
    const api = await openPage(labels, { "labels:create": () => created.promise });
    // Set so that the creation has a filter to reset.
    fireEvent.click(screen.getByRole("radio", { name: "纯手动" }));
    const field = screen.getByLabelText("新标签名称");

    type(field, " 猫 ");
    fireEvent.submit(field);
    fireEvent.submit(field);
    // Added before the answer arrives, so that a load after the creation finds the new label.
    labels.push(CAT);
    await act(async () => created.resolve(CAT));

    // One request for two submits, and the spaces around the name are gone.
    expect(api.sent("labels:create")).toEqual([{ name: "猫" }]);
    // The dog is missing because the page now searches for the new name. The words about missing
    // examples come from the teaching panel that opened on the cat.
    expect(rowTexts()).toEqual([expect.stringMatching(/^猫.*还没有示例图/)]);
    expect(field).toHaveProperty("value", "");
  });

  // The description is sent only with the one-sentence way, trimmed, and as null when it is blank.
  // The other two ways leave `textPrompt` out of the request altogether.
  it.each([
    { choice: /纯手动/, description: " ", sent: { aiEnabled: false } },
    { choice: /用示例图教/, description: " ", sent: { aiEnabled: true } },
    { choice: /用一句话教/, description: " a pug ", sent: { aiEnabled: true, textPrompt: "a pug" } },
    { choice: /用一句话教/, description: " ", sent: { aiEnabled: true, textPrompt: null } },
  ])("saves $choice with the description $description", async ({ choice, description, sent }) => {
    const api = await openPage([DOG], { "labels:update": () => DOG });

    await press("改教法");
    // Typed before the choice is made, so that the other two ways have an edited description to
    // leave out.
    type(screen.getByDisplayValue("a dog"), description);
    fireEvent.click(within(screen.getByRole("listitem")).getByRole("radio", { name: choice }));
    await press("保存");

    expect(api.sent("labels:update")).toEqual([{ id: 1, ...sent }]);
    expect(screen.queryByRole("button", { name: "保存" })).toBeNull();
  });

  it("keeps what was typed after a refusal, and through an Escape meant for the input method", async () => {
    await openPage([DOG], { "labels:update": refuse });
    const field = await startRenaming();

    type(field, "猫");
    await press("保存");
    // While `isComposing` is set, Escape belongs to the input method and must not end the
    // renaming.
    fireEvent.keyDown(field, { key: "Escape", isComposing: true });

    screen.getByDisplayValue("猫");
    expect(toastsShown()).toEqual(["error: 不行"]);
  });

  it("merges only into another label, and keeps the question open after a refusal", async () => {
    const api = await openPage([DOG, CAT], { "labels:merge": refuse });

    await chooseFromFirstMenu("合并到…");
    const targets = await screen.findByLabelText("合并到");
    // The text is the placeholder followed by the cat alone, so the dog is not offered as its own
    // target.
    expect(targets.textContent).toBe("合并到…猫");
    expect(screen.getByRole("button", { name: "合并" })).toHaveProperty("disabled", true);

    type(targets, "2");
    await press("合并");
    // The first press only asks for confirmation. This one is looked up inside the dialog, as the
    // form's button has the same name.
    await press("合并", screen.getByRole("dialog"));

    expect(api.sent("labels:merge")).toEqual([{ fromId: 1, toId: 2 }]);
    screen.getByRole("dialog", { name: "合并标签" });
  });

  it("does not hand the editors of a deleted label to the next one with its id", async () => {
    const labels = [DOG];
    await openPage(labels, { "labels:delete": () => labels.pop() });
    await startRenaming();
    await chooseFromFirstMenu("删除");
    await press("删除", await screen.findByRole("dialog"));

    // Another label under the old id. If the rename editor were still open on id 1, the row would
    // hold a form, and an input's value is not part of `textContent`, so the name would be
    // missing.
    labels.push({ ...CAT, id: DOG.id });
    await goTo("gallery");
    await goTo("labels");

    expect(rowTexts()).toEqual([expect.stringMatching(/^猫/)]);
  });
});

describe("the AI panel", () => {
  it("saves the strictness with a run, and has the result even if it was closed meanwhile", async () => {
    const api = await openPage([DOG], {
      "labels:set-settings": (saved) => saved,
      "labels:ai-run": () => ({ taskId: "t" }),
    });
    await press(/AI 自动打标/);

    type(screen.getByRole("slider"), "0.7");
    await press("对全库跑 AI 打标");
    expect(screen.queryByRole("button", { name: "清除全部 AI 标签" })).toBeNull();

    // Closes the panel before the run ends, and it is opened again afterwards. The result can only
    // be there if it is kept outside the panel.
    await press(/AI 自动打标/);
    await endRun({ status: "finished", result: { scanned: 9, applied: 2, skippedNoVector: 0 } });
    await press(/AI 自动打标/);

    await screen.findByText("扫描 9 张，新增 2 条 AI 标签");
    expect(api.sent("labels:set-settings")).toEqual([{ threshold: 0.7 }]);
    expect(api.sent("labels:ai-run")).toEqual([{ threshold: 0.7 }]);
  });

  it("can be stopped, and then shows the labels that the run has left", async () => {
    const labels = [DOG];
    const api = await openPage(labels, {
      "labels:set-settings": (saved) => saved,
      "labels:ai-run": () => ({ taskId: "t" }),
      "tasks:cancel": () => true,
    });
    await press(/AI 自动打标/);
    await press("对全库跑 AI 打标");

    await press("停止打标");
    // Appears while the run is being stopped, so only a load after the cancelled end can bring the
    // second row.
    labels.push(CAT);
    await endRun({ status: "cancelled" });

    await screen.findByText("已停止，打好的标签都保留");
    expect(api.sent("tasks:cancel")).toEqual([{ taskId: "t" }]);
    expect(rowTexts()).toHaveLength(2);
  });

  it("stays in its dialog for as long as the clearing takes", async () => {
    const cleared = deferred();
    await openPage([DOG], { "labels:ai-clear": () => cleared.promise });
    await press(/AI 自动打标/);
    await press("清除全部 AI 标签");

    await press("清除");
    // Has no effect while the clearing is pending: the dialog must still be there with its busy
    // button.
    await press("取消");
    screen.getByRole("button", { name: "清除中…" });

    await act(async () => cleared.resolve(3));
    expect(screen.queryByRole("dialog")).toBeNull();
    expect(toastsShown()).toEqual(["success: 已清除 3 条 AI 标签"]);
  });

  it("puts a moved slider back at the next load, but not after a run that was refused", async () => {
    await openPage([DOG], { "labels:set-settings": refuse });
    await press(/AI 自动打标/);

    type(screen.getByRole("slider"), "0.7");
    await press("对全库跑 AI 打标");
    // A refused save leaves the slider where the user put it, and the status line stays empty
    // because no run took place.
    screen.getByText("70%");
    expect(screen.getByRole("status").textContent).toBe("");

    await goTo("gallery");
    await goTo("labels");
    // The load on return answers 0.6 again, which replaces the value that was never saved.
    screen.getByText("60%");
  });
});

/** The page is answered with `labels` as they are at each load. */
async function openPage(labels: LabelWithCount[], handlers: FakeHandlers = {}) {
  // The list is copied at each load, so a later push does not alter what the page already holds. A
  // test's own handlers are spread last and replace the defaults.
  const api = installFakeApi({
    "labels:list": () => [...labels],
    "labels:get-settings": () => ({ threshold: 0.6 }),
    "capabilities:status": () => capabilities("clip", ["en"]),
    ...handlers,
  });
  render(<LabelsPage />);
  await goTo("labels");
  return api;
}

function capabilities(modelId: string, textLanguages: string[]): CapabilityStatus {
  return { embedding: { available: true, modelId, textAvailable: true, textLanguages } } as CapabilityStatus;
}

function endRun({ status, result }: Pick<TaskInfo, "status" | "result">): Promise<void> {
  const progress = { taskId: "t", done: 9, total: 9 };
  const task: TaskInfo = { taskId: "t", type: "ai-label", status, progress, startedAt: 0 };
  // Task and result are set in one update, so the page cannot see the run ended with its result
  // still to come. A cancelled run leaves the result undefined.
  return act(async () => useTaskStore.setState({ tasks: { t: task }, results: { t: result } }));
}

function refuse(): never {
  throw new Error("不行");
}

function deferred() {
  // A promise runs its executor at once, so the empty function is already replaced when `deferred`
  // returns.
  let resolve: (answer: unknown) => void = () => {};
  const promise = new Promise((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

function goTo(route: string): Promise<void> {
  return act(async () => useActivePageStore.getState().setActiveRoute(route));
}

function press(name: string | RegExp, area = document.body): Promise<boolean> {
  // The awaited `act` also lets updates that follow an already resolved promise be applied before
  // the test goes on.
  return act(async () => fireEvent.click(within(area).getByRole("button", { name })));
}

function type(field: HTMLElement, value: string): void {
  fireEvent.change(field, { target: { value } });
}

function rowTexts(): string[] {
  return [...document.querySelectorAll("li")].map((row) => row.textContent);
}

async function chooseFromFirstMenu(entry: string): Promise<void> {
  fireEvent.keyDown(screen.getAllByLabelText("更多操作")[0]!, { key: "Enter" });
  fireEvent.click(await screen.findByRole("menuitem", { name: entry }));
}

async function startRenaming(): Promise<HTMLElement> {
  await chooseFromFirstMenu("改名");
  return screen.findByLabelText("标签名称");
}
