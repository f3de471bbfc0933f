import { formatCount } from "@renderer/lib/format/count";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useTask } from "@renderer/lib/tasks/use-task";
import { runningTasks, terminalToastText } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { DedupeParams, DedupeResult, DedupeResultV2, IsoTime } from "@shared/types";
import { useEffect, useRef, useState } from "react";
import { putReviewAside, review } from "../store/review-store";

interface DetectionHandlers {
  onLoaded: (result: DedupeResultV2) => unknown;
  onFailed: () => void;
}

/** The result that only this window needs. It outlives the page, so that the next visit can clear it. */
let ownScannedAt: IsoTime | null = null;

/** Submits a run, and loads its result into the review when it has finished. */
export function useDetection({ onLoaded, onFailed }: DetectionHandlers) {
  const [isLoading, setLoading] = useState(false);
  const bringBackReview = useRef<() => void>(undefined);
  useEffect(
    () => () => {
      // The next visit starts afresh, even when the run ends during it.
      bringBackReview.current = undefined;
    },
    [],
  );
  const task = useTask<DedupeResult | undefined>("dedupe", {
    onFinished: load,
    announcesFinish: true,
    onEnded({ status }) {
      if (status !== "finished") bringBackReview.current?.();
      if (status === "failed") onFailed();
    },
  });
  // Whoever submitted it: this page, a workflow or a partner.
  const runningTaskId = useTaskStore(
    ({ tasks }) => runningTasks(tasks).find(({ type }) => type === "dedupe")?.taskId ?? null,
  );

  async function load(own: DedupeResult | undefined): Promise<void> {
    setLoading(true);
    let result: DedupeResultV2 | undefined;
    await attempt(async () => {
      result = await loadOwnResult(own);
    });
    if (result) await onLoaded(result);
    else bringBackReview.current?.();
    setLoading(false);
  }

  /** Answers whether it was submitted. What `prepare` throws is shown to the user. */
  function start(prepare: () => Promise<DedupeParams>, announcement: string): Promise<boolean> {
    return task.start(async () => {
      if (runningTaskId) throw new Error("已有去重任务进行中，请等待完成或取消");
      const submitted = await invoke("dedupe:run", await prepare());
      bringBackReview.current = putReviewAside();
      toastSuccess(announcement);
      return submitted;
    });
  }

  return { runningTaskId, isWorking: task.isRunning || isLoading, start };
}

async function loadOwnResult(own: DedupeResult | undefined): Promise<DedupeResultV2> {
  const result = await invoke("dedupe:result-v2", own && { scannedAt: own.scannedAt });
  // An older host knows only its last result.
  if (!result || (own && own.scannedAt !== result.scannedAt)) {
    throw new Error("本次去重的结果已被其他操作清除或替换，请重新去重");
  }
  takeOverResult(result.scannedAt);
  review().loadResult(result);
  announceFinish(result);
  return result;
}

/** The library's vectors that could not be upgraded are named only in this result, not in the task's. */
function announceFinish(result: DedupeResultV2): void {
  const { rebuilt = 0, failed = 0 } = result.specUpgraded ?? {};
  if (failed > 0) {
    toastError(
      `图库已重新识别：${formatCount(rebuilt)} 张完成，${formatCount(failed)} 张失败（执行「同步盘点」可补齐）`,
    );
  }
  const text = terminalToastText({ status: "finished", type: "dedupe", result });
  if (result.failed.length > 0) toastError(text);
  else if (failed === 0) toastSuccess(text);
}

/** For the result of an own run, and for a workflow's that has its decision. The one before is reviewed no longer. */
export function takeOverResult(scannedAt: IsoTime): void {
  if (scannedAt !== ownScannedAt) clearOwnResult();
  ownScannedAt = scannedAt;
}

/** Any other result may be under review by a partner or awaited by a workflow, whose export needs it. */
export function clearOwnResult(): void {
  if (ownScannedAt) invoke("dedupe:clear-result", { scannedAt: ownScannedAt }).catch(() => {});
  ownScannedAt = null;
}
