import type { WorkflowRunStatus } from "@shared/types";
import { useMemo } from "react";
import { useHash } from "./use-hash";

/** The workflow step for which a page was opened to take a decision. */
export interface RunContext {
  runId: string;
  nodeId: string;
}

export function getRunContext(hash = window.location.hash): RunContext | null {
  const queryStart = hash.indexOf("?");
  if (queryStart < 0) return null;
  const query = new URLSearchParams(hash.slice(queryStart + 1));
  const runId = query.get("runId");
  const nodeId = query.get("nodeId");
  return runId && nodeId ? { runId, nodeId } : null;
}

export function useRunContext(): RunContext | null {
  const hash = useHash();
  return useMemo(() => getRunContext(hash), [hash]);
}

export const RUN_STATUS_META: Record<WorkflowRunStatus, { label: string; chip: string; text: string }> = {
  running: { label: "进行中", chip: "bg-accent/15 text-accent", text: "text-accent" },
  waiting: { label: "待决策", chip: "bg-warning/15 text-warning", text: "text-warning" },
  done: { label: "已完成", chip: "bg-success/15 text-success", text: "text-success" },
  failed: { label: "失败", chip: "bg-danger/15 text-danger", text: "text-danger" },
  cancelled: { label: "已取消", chip: "bg-gray-500/15 text-gray-400", text: "text-gray-400" },
};
