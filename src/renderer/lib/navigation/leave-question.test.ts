import { installFakeApi } from "@kit/fake-api";
import { invoke } from "@renderer/lib/requests/invoke";
import { useImportWorkbench } from "@renderer/modules/import";
import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { useTaskStore } from "@renderer/stores/task-store";
import type { TaskInfo } from "@shared/types";
import { expect, it, onTestFinished, vi } from "vitest";
import { askBeforeLeaving, reloadWindow } from "./leave-question";

const progress = { taskId: "host-1", done: 1, total: 9 };
const HOST_TASK: TaskInfo = { taskId: "host-1", type: "import", status: "running", progress, startedAt: 0 };

const RECOGNITION = { taskId: "own-2", type: "rebuild-vectors" } as const;

const untilTestEnds = () => new Promise((resolve) => onTestFinished(() => resolve({})));

function isAsked(): boolean {
  const event = new Event("beforeunload", { cancelable: true });
  window.dispatchEvent(event);
  return event.defaultPrevented;
}

it.each<[string, boolean, (api: ReturnType<typeof installFakeApi>) => unknown]>([
  ["nothing", false, () => {}],
  ["open boards", true, () => setPageDirty("convert", true)],
  ["a prepared import", true, () => useImportWorkbench.getState().setChecked(new Set(["a"]))],
  ["a running task", true, (api) => api.emit("task:started", { taskId: "own-1", type: "thumbnails" })],
  ["the library's recognition", false, (api) => api.emit("task:started", RECOGNITION)],
  ["an export of copies", true, () => void invoke("images:export", { ids: [1], outputDir: "/out" })],
  ["a host's task", false, () => useTaskStore.setState({ tasks: { "host-1": HOST_TASK } })],
  ["a list of chosen files", false, () => setPageDirty("compress:files", true)],
])("with %s, closing the window asks: %s", async (_, asks, begin) => {
  const api = installFakeApi({ "tasks:list": () => [], "images:export": untilTestEnds });
  onTestFinished(askBeforeLeaving());
  await useTaskStore.getState().init();

  begin(api);

  expect(isAsked()).toBe(asks);
});

it("never asks before a reload that the program needs", () => {
  installFakeApi();
  vi.spyOn(window.location, "reload").mockReturnValue();
  onTestFinished(askBeforeLeaving());
  setPageDirty("convert", true);

  reloadWindow();

  expect(isAsked()).toBe(false);
});
