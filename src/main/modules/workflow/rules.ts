import { AppError } from "@shared/errors";
import type { WorkflowDef, WorkflowNodeDef, WorkflowNodeRunState, WorkflowRun } from "@shared/types";

/** The error of a node, and of its run, that the end of the process has cut off. */
export const INTERRUPTED = "进程退出导致任务中断";

/** A module's id becomes part of a folder's name. */
export function assertFolderSafeNodes(nodes: WorkflowNodeDef[] = []): void {
  const unsafe = nodes.find(({ moduleId }) => !/^[\w-]+$/.test(moduleId));
  if (unsafe) throw new AppError("E_PARAM", `节点类型不合法: ${unsafe.moduleId}`);
}

export function initialStates(nodes: WorkflowNodeDef[], skipNodeIds: string[] = []): WorkflowNodeRunState[] {
  return nodes.map(({ id, required }) => ({
    nodeId: id,
    status: !required && skipNodeIds.includes(id) ? "skipped" : "pending",
  }));
}

/** States belong to nodes by position: in another chain, a check that never ran could count as done. */
export function isSameChain({ nodes }: WorkflowDef, { nodeStates }: WorkflowRun): boolean {
  return nodes.length === nodeStates.length && nodes.every(({ id }, at) => id === nodeStates[at]?.nodeId);
}

/** From the local "2025-03-07 09:05:01" and "去重 → 入库": "20250307-090501-去重___入库". */
export function runDirName(localTime: string, workflowName: string): string {
  const stamp = localTime.replace(/[-:]/g, "").replace(" ", "-");
  return `${stamp}-${workflowName.replace(/[^\w\u4e00-\u9fa5-]/g, "_").slice(0, 32)}`;
}

export function nodeDirName(position: number, { moduleId }: WorkflowNodeDef): string {
  return `${String(position + 1).padStart(2, "0")}-${moduleId}`;
}

export function firstUnfinished(states: WorkflowNodeRunState[]): WorkflowNodeRunState | undefined {
  return states.find(({ status }) => status !== "done" && status !== "skipped");
}
