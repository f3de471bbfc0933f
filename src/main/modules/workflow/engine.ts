import { logInfo } from "@main/services/logger";
import { AppError } from "@shared/errors";
import type {
  WorkflowDef,
  WorkflowRun,
  WorkflowRunContinueParams,
  WorkflowRunStartParams,
} from "@shared/types";
import { ActiveRun, logFailure, type RunHost } from "./active-run";
import { createRunDir, removeOldRunDirs } from "./folders";
import { workflowStore } from "./repository";
import { firstUnfinished, INTERRUPTED, initialStates, isSameChain } from "./rules";
import { assertRunnable } from "./targets";

type RunListener = (run: WorkflowRun) => void;

/** Holds the unfinished runs and hands each request to its run. What a node does is its adapter's business. */
export class WorkflowEngine {
  private readonly activeRuns = new Map<string, ActiveRun>();
  private readonly listeners = new Set<RunListener>();
  private isStopping = false;

  private readonly host: RunHost = {
    announce: (run) => this.announce(run),
    cleanUp: () => this.cleanupOldRuns(),
    isStopping: () => this.isStopping,
    release: ({ run }) => this.activeRuns.delete(run.id),
  };

  async startRun({ workflowId, sourceDir, skipNodeIds }: WorkflowRunStartParams): Promise<{ runId: string }> {
    const workflow = requireWorkflow(workflowId);
    const states = initialStates(workflow.nodes, skipNodeIds);
    // Before the first review, not after the last.
    for (const [position, node] of workflow.nodes.entries()) {
      if (states[position]?.status === "pending") assertRunnable(node);
    }
    const runDir = await createRunDir(workflow.name);
    const run = workflowStore.createRun(workflow, sourceDir, runDir, states);
    logInfo("MAIN", `[workflow] 启动 run=${run.id} workflow="${workflow.name}" source=${sourceDir}`);
    this.register(new ActiveRun(run, this.host)).startLoop(`run=${run.id} 异常`);
    return { runId: run.id };
  }

  /** Completes when the node has written its output; the nodes after it go on in the background. */
  async continueRun({ runId, nodeId, decision }: WorkflowRunContinueParams): Promise<void> {
    await this.requireResumable(runId).decide(nodeId, decision);
  }

  skipNode(runId: string, nodeId: string): void {
    this.requireResumable(runId).skip(nodeId);
  }

  cancelRun(runId: string): void {
    this.activeRuns.get(runId)?.cancel();
    const run = workflowStore.getRun(runId);
    // It may have come to its end while the request was on its way.
    if (!run || run.status === "done") return;
    this.announce(
      workflowStore.updateRun(runId, { status: "cancelled", finishedAt: new Date().toISOString() }),
    );
  }

  /** With the preset as it is now, so that a configuration that made the node fail can be mended first. */
  retryNode(runId: string, nodeId: string): void {
    const active = this.activeRuns.get(runId) ?? this.reopenFailed(runId);
    active.reset(nodeId);
    this.register(active).startLoop("重跑异常");
  }

  getRun(runId: string): WorkflowRun | null {
    return workflowStore.getRun(runId);
  }

  listRuns(workflowId?: string, limit?: number): WorkflowRun[] {
    return workflowStore.listRuns(workflowId, limit);
  }

  recoverUnfinishedRuns(): void {
    for (const run of workflowStore.listUnfinishedRuns()) {
      // A "waiting" run was cut off too if its node was carrying out the decision.
      if (run.status === "waiting" && run.nodeStates.some(({ status }) => status === "waiting")) {
        logInfo("MAIN", `[workflow] 恢复待决策 run=${run.id}`);
        this.register(new ActiveRun(run, this.host));
      } else {
        markInterrupted(run);
      }
    }
  }

  cleanupOldRuns(): Promise<void> {
    return removeOldRunDirs(workflowStore.listNeededFolders());
  }

  /** For the shutdown: no node starts from now on. */
  stop(): void {
    this.isStopping = true;
  }

  /** Returns the function that unsubscribes. */
  on(_event: "run-updated", listener: RunListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private register(active: ActiveRun): ActiveRun {
    this.activeRuns.set(active.run.id, active);
    return active;
  }

  private requireResumable(runId: string): ActiveRun {
    const active = this.activeRuns.get(runId);
    if (!active) throw runIsOver(runId);
    return active;
  }

  private reopenFailed(runId: string): ActiveRun {
    const run = workflowStore.getRun(runId);
    if (!run) throw runIsOver(runId);
    const workflow = requireWorkflow(run.workflowId);
    if (run.status !== "failed") throw new AppError("E_STATE", `运行状态不可重跑节点: ${run.status}`);
    const { nodes } = isSameChain(workflow, run) ? workflow : run;
    return new ActiveRun({ ...run, nodes }, this.host);
  }

  private announce(run: WorkflowRun): void {
    for (const listener of this.listeners) {
      try {
        listener(run);
      } catch (error) {
        logFailure("事件推送异常", error);
      }
    }
  }
}

export const workflowEngine = new WorkflowEngine();

function requireWorkflow(id: string): WorkflowDef {
  const workflow = workflowStore.getWorkflow(id);
  if (!workflow) throw new AppError("E_NOT_FOUND", `工作流不存在: ${id}`);
  return workflow;
}

function runIsOver(runId: string): AppError {
  return new AppError("E_NOT_FOUND", `运行不存在或已结束: ${runId}`);
}

/** The process may have ended between two nodes, or after the last. Only a failed node can be retried. */
function markInterrupted({ id, nodeStates }: WorkflowRun): void {
  const state = firstUnfinished(nodeStates);
  if (!state) {
    workflowStore.updateRun(id, { status: "done", finishedAt: new Date().toISOString() });
    logInfo("MAIN", `[workflow] run=${id} 完成`);
    return;
  }
  const error = state.error ?? INTERRUPTED;
  Object.assign(state, { status: "failed", error });
  workflowStore.updateRun(id, {
    status: "failed",
    error,
    nodeStates,
    currentNodeIdx: nodeStates.indexOf(state),
  });
  logInfo("MAIN", `[workflow] 标记中断 run=${id} 为 failed`);
}
