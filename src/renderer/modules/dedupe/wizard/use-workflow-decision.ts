import { useLatest } from "@renderer/lib/hooks/use-latest";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { useRunContext } from "@renderer/lib/navigation/run-context";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import { collectKeptFiles } from "@shared/dedupe";
import type { DedupeNodeConfig } from "@shared/types";
import { inputDirOf } from "@shared/workflow";
import { type RefObject, useEffect, useState } from "react";
import { review, withFixedDecisions } from "../store/review-store";
import type { DecisionsGuard } from "./lost-decisions";
import { takeOverResult } from "./use-detection";

type NodeConfig = Partial<DedupeNodeConfig>;

interface WaitingNode {
  config: NodeConfig;
  inputDir: string;
  /** Of the node's own check. */
  scannedAt?: string;
}

interface DecisionOptions {
  onEntered: (config: NodeConfig) => void;
  askFirst: DecisionsGuard["ask"];
  /** Names the check under review. The page empties it when it takes up a batch of its own. */
  reviewed: RefObject<string>;
}

/** Null unless a waiting workflow has opened the page, to have the result of its own run reviewed. */
export function useWorkflowDecision(options: DecisionOptions) {
  const context = useRunContext();
  // The address of another page may name a run and a node too.
  const { runId, nodeId } = (usePageVisible() && context) || {};
  const [node, setNode] = useState<WaitingNode | null>(null);
  const latest = useLatest(options);

  useEffect(() => {
    if (!runId || !nodeId) return;
    let isCurrent = true;
    void attempt(async () => {
      const loaded = await loadNode(runId, nodeId);
      const { scannedAt } = loaded;
      const result = await invoke("dedupe:result-v2", { scannedAt });
      if (!isCurrent) return;

      const { onEntered, askFirst, reviewed } = latest.current;
      const check = `${runId} ${nodeId} ${scannedAt}`;
      const enter = () => {
        reviewed.current = check;
        setNode(loaded);
        onEntered(loaded.config);
      };
      // Whoever comes back to the same review finds the decisions made so far. Any other result is of
      // another batch, and the workflow would refuse what is decided on it.
      if (reviewed.current === check && review().result) return enter();
      askFirst(() => {
        if (result && result.scannedAt === scannedAt) review().loadResult(result);
        else review().clear();
        enter();
      }, leaveDecision);
    });
    return () => {
      isCurrent = false;
    };
  }, [runId, nodeId, latest]);

  const decision = usePending(() =>
    attempt(async () => runId && nodeId && withFixedDecisions(() => submitDecision(runId, nodeId))),
  );

  if (!runId) return null;
  return {
    /** Absent until the node is loaded. */
    inputDir: node?.inputDir,
    offersGallery: node?.config.galleryDedupe !== false,
    isFinishing: decision.isPending,
    finish: decision.start,
  };
}

/** The page goes on with the review that it has; the workflow waits. */
function leaveDecision(): void {
  window.location.hash = "/dedupe";
}

async function loadNode(runId: string, nodeId: string): Promise<WaitingNode> {
  const run = await invoke("workflow:run-status", { runId });
  if (!run) throw new Error("工作流运行不存在或已结束");
  const position = run.nodeStates.findIndex((state) => state.nodeId === nodeId);
  return {
    config: run.nodes.find(({ id }) => id === nodeId)?.config ?? {},
    inputDir: inputDirOf(run, position),
    scannedAt: run.nodeStates[position]?.waitHandle?.resultId,
  };
}

async function submitDecision(runId: string, nodeId: string): Promise<void> {
  const { result, getExcludeList } = review();
  if (!result) return;
  const exclude = getExcludeList();
  await invoke("workflow:run-continue", {
    runId,
    nodeId,
    decision: { exclude, scannedAt: result.scannedAt },
  });
  takeOverResult(result.scannedAt);
  toastSuccess(`已提交去重决策（保留 ${collectKeptFiles(result, exclude).length} 张），工作流继续执行`);
  window.location.hash = `/workflow?${new URLSearchParams({ runId })}`;
}
