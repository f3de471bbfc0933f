/*
 * Ties the dedupe page to a workflow run that waits for a decision. When the visible page has a
 * run and a node in its address, it loads that node's config and the latest result into the review
 * store, then hands the config to the caller. Finishing sends the excluded files back to the run
 * and opens the workflow page.
 */
import { useLatest } from "@renderer/lib/hooks/use-latest";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { useRunContext } from "@renderer/lib/navigation/run-context";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import { collectKeptFiles } from "@shared/dedupe";
import type { DedupeNodeConfig } from "@shared/types";
import { useEffect, useState } from "react";
import { review } from "../store/review-store";

type NodeConfig = Partial<DedupeNodeConfig>;

/** Null unless a waiting workflow has opened the page, to have the result of its own run reviewed. */
export function useWorkflowDecision(onEntered: (config: NodeConfig) => void) {
  const context = useRunContext();
  // The address of another page may name a run and a node too.
  const { runId, nodeId } = (usePageVisible() && context) || {};
  // Empty until the node has been read. Since only an explicit false turns galleryDedupe off, the
  // gallery is offered meanwhile.
  const [config, setConfig] = useState<NodeConfig>({});
  // Lets the caller pass a new function on each render without making the effect load everything
  // again.
  const latestOnEntered = useLatest(onEntered);

  useEffect(() => {
    if (!runId || !nodeId) return;
    // Cleared when the page is hidden or the address names another run, so answers that arrive
    // late touch neither the store nor the config.
    let isCurrent = true;
    void attempt(async () => {
      const loaded = await loadNodeConfig(runId, nodeId);
      const result = await invoke("dedupe:result-v2");
      if (!isCurrent) return;
      // Whoever comes back to the same review finds the decisions made so far.
      if (!result) review().clear();
      else if (result.scannedAt !== review().result?.scannedAt) review().loadResult(result);
      setConfig(loaded);
      latestOnEntered.current(loaded);
    });
    return () => {
      isCurrent = false;
    };
  }, [runId, nodeId, latestOnEntered]);

  const decision = usePending(() => attempt(async () => runId && nodeId && submitDecision(runId, nodeId)));

  if (!runId) return null;
  return {
    offersGallery: config.galleryDedupe !== false,
    isFinishing: decision.isPending,
    finish: decision.start,
  };
}

/**
 * A missing run is an error for the user, but a missing workflow, node or config only yields an
 * empty config.
 */
async function loadNodeConfig(runId: string, nodeId: string): Promise<NodeConfig> {
  const run = await invoke("workflow:run-status", { runId });
  if (!run) throw new Error("工作流运行不存在或已结束");
  const workflow = await invoke("workflow:get", { id: run.workflowId });
  return workflow?.nodes.find(({ id }) => id === nodeId)?.config ?? {};
}

async function submitDecision(runId: string, nodeId: string): Promise<void> {
  const { result, getExcludeList } = review();
  if (!result) return;
  // Read once, so the list that is sent and the number in the message agree.
  const exclude = getExcludeList();
  await invoke("workflow:run-continue", {
    runId,
    nodeId,
    decision: { exclude, scannedAt: result.scannedAt },
  });
  // Reached only when the run has accepted the decision. If the request fails, the user stays on
  // the page with the review intact.
  toastSuccess(`已提交去重决策（保留 ${collectKeptFiles(result, exclude).length} 张），工作流继续执行`);
  window.location.hash = `/workflow?${new URLSearchParams({ runId })}`;
}
