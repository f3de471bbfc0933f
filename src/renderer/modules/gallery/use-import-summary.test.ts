/*
 * Drives the import summary hook through the real task store, with the gallery's requests answered
 * by a fake API. Each test reports statuses one at a time, as the hook acts on the step from
 * running to an end.
 */
import { installFakeApi } from "@kit/fake-api";
import { ConfirmDialog } from "@renderer/components/ui";
import { newRunningTask } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import type { TaskStatus } from "@shared/types";
import { act, render, renderHook, waitFor } from "@testing-library/react";
import { createElement } from "react";
import { expect, it } from "vitest";
import { getLastImportSummary, useGalleryImportSummary } from "./use-import-summary";

/**
 * Writes a task's status and, once it has finished, its result in the same update, since the hook
 * looks for the result when it sees the end.
 */
function report(taskId: string, status: TaskStatus, type = "import"): Promise<void> {
  return act(async () =>
    useTaskStore.setState(({ tasks, results }) => ({
      tasks: { ...tasks, [taskId]: { ...newRunningTask(taskId, type, 0), status } },
      results: status === "finished" ? { ...results, [taskId]: `of ${taskId}` } : results,
    })),
  );
}

it("opens the summary once, and only of an import that was seen running", async () => {
  const api = installFakeApi({ "images:list": () => ({ items: [], total: 0 }), "labels:counts": () => [] });
  // Reported before the hook mounts, so that only its first look at the store can have seen this
  // import running.
  await report("early", "running");
  const { result } = renderHook(useGalleryImportSummary);

  await report("old", "finished");
  await report("other", "running", "sync");
  await report("other", "finished", "sync");
  // "old" was never seen running and opens nothing, yet the last summary goes by the finished
  // status alone and finds it.
  expect([result.current.summaryModal, getLastImportSummary()]).toEqual([null, "of old"]);

  await report("early", "finished");
  expect(result.current.summaryModal).toBe("of early");

  act(() => result.current.setSummaryModal(null));
  await report("bad", "running");
  await report("bad", "failed");
  // Two loads: one for the end of "early", one for the failure of "bad", which leaves no result to
  // open.
  expect([result.current.summaryModal, api.sent("images:list").length]).toEqual([null, 2]);
});

it("waits until an open question has been answered", async () => {
  installFakeApi({ "images:list": () => ({ items: [], total: 0 }), "labels:counts": () => [] });
  const { result } = renderHook(useGalleryImportSummary);
  const question = render(createElement(ConfirmDialog, { open: true, title: "删除？", onConfirm, onCancel }));

  await report("t", "running");
  await report("t", "finished");
  expect(result.current.summaryModal).toBeNull();
  question.unmount();

  await waitFor(() => expect(result.current.summaryModal).toBe("of t"));
});

const onConfirm = () => {};
const onCancel = () => {};
