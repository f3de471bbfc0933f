import { describeError, logError, logInfo } from "@main/services/logger";
import { TaskCancelledError, taskManager } from "@main/services/task";
import { AppError, errorMessage } from "@shared/errors";
import type { WorkflowNodeDef, WorkflowNodeRunState, WorkflowRun } from "@shared/types";
import { inputDirOf } from "@shared/workflow";
import { getAdapter, type NodeContext } from "./adapters";
import { createNodeDir } from "./folders";
import { type RunPatch, workflowStore } from "./repository";
import { firstUnfinished, INTERRUPTED } from "./rules";
import { assertRunnable } from "./targets";

/** What a run needs of the engine. */
export interface RunHost {
  announce(run: WorkflowRun): void;
  cleanUp(): Promise<void>;
  isStopping(): boolean;
  /** Nothing more will happen to the run, short of a retry. */
  release(run: ActiveRun): void;
}

interface Step {
  position: number;
  node: WorkflowNodeDef;
  state: WorkflowNodeRunState;
}

/**
 * One unfinished run. Its loop walks the chain until a node waits, and a decision starts the loop again, so
 * a waiting run is nothing but its record, before a restart as after one.
 */
export class ActiveRun {
  /** False for a run that has been waiting since before the restart. */
  private hasLooped = false;
  /** The task that does the present node's work. */
  private taskId = "";
  private readonly cancellation = new AbortController();

  constructor(
    public run: WorkflowRun,
    private readonly host: RunHost,
  ) {}

  /** Goes on in the background. `failure` heads the log line when not even the run's end can be stored. */
  startLoop(failure: string): void {
    this.hasLooped = true;
    this.executeRun().catch((error) => logFailure(failure, error));
  }

  /** A completion that fails is the run's failure, not the caller's. */
  async decide(nodeId: string, decision: unknown): Promise<void> {
    const step = this.stepOf(nodeId);
    const { node, state } = step;
    assertRunnable(node);
    if (state.status !== "waiting") throw new AppError("E_STATE", `节点不在待决策状态: ${state.status}`);
    // After a restart, a skip further down starts the loop, which is about to run this node again.
    if (!this.isWaiting()) throw new AppError("E_STATE", `节点不在待决策状态: ${this.run.status}`);
    const finalize = getAdapter(node.moduleId)?.finalize;
    const { outputDir, waitHandle } = state;
    if (!finalize || !outputDir) throw new AppError("E_STATE", `节点不支持决策完成: ${node.moduleId}`);

    this.saveNode(step, { status: "running" });
    try {
      const leftBehind = new Map(state.leftBehind?.map(({ file, error }) => [file, error]));
      const stats = await finalize({ ...this.contextOf(step, outputDir), leftBehind, waitHandle }, decision);
      this.saveNode(step, { status: "done", stats, leftBehind: listOf(leftBehind) });
    } catch (error) {
      return this.fail(error, step);
    }
    this.resume();
  }

  skip(nodeId: string): void {
    const step = this.stepOf(nodeId);
    const { status } = step.state;
    if (step.node.required) throw new AppError("E_PARAM", "必选节点不可跳过");
    if (status !== "waiting" && status !== "pending")
      throw new AppError("E_STATE", `节点状态不可跳过: ${status}`);

    const takesUpLoop = this.isWaiting() && (status === "waiting" || !this.hasLooped);
    // The next node reads this one's input, and so gets what this one could not take.
    this.saveNode(step, { status: "skipped", leftBehind: undefined });
    if (takesUpLoop) this.resume();
  }

  /** Makes the failed node pending again; the caller starts the loop. */
  reset(nodeId: string): void {
    const step = this.stepOf(nodeId);
    if (step.state.status !== "failed")
      throw new AppError("E_STATE", `节点不在失败状态: ${step.state.status}`);
    const nodeStates = this.run.nodeStates.with(step.position, { nodeId, status: "pending" });
    this.save({ status: "running", error: null, nodes: this.run.nodes, nodeStates });
  }

  /** The node that is executing ends as soon as its task does, and the loop after it. */
  cancel(): void {
    if (this.isWaiting()) this.host.release(this);
    this.run = { ...this.run, status: "cancelled" };
    this.cancellation.abort(new TaskCancelledError());
    taskManager.cancel(this.taskId);
  }

  private async executeRun(): Promise<void> {
    try {
      await this.host.cleanUp();
      for (let step = this.nextStep(); step && !this.isCancelled(); step = this.nextStep()) {
        this.save({ currentNodeIdx: step.position });
        const { status, error } = await this.executeNode(step);
        if (this.isCancelled()) break;
        if (status === "waiting") return this.save({ status: "waiting" });
        if (status === "failed") return this.end({ status: "failed", error });
      }
      if (this.isCutShort()) return this.endCancelled();
      this.end({ status: "done", finishedAt: new Date().toISOString() });
      logInfo("MAIN", `[workflow] run=${this.run.id} 完成`);
    } catch (error) {
      this.fail(error);
    }
  }

  private async executeNode(step: Step): Promise<WorkflowNodeRunState> {
    // Failed rather than left pending, so that the run can be retried from here at the next start.
    if (this.host.isStopping()) return this.saveNode(step, { status: "failed", error: INTERRUPTED });

    const { moduleId } = step.node;
    this.saveNode(step, { status: "running" });
    const outcome: Partial<WorkflowNodeRunState> = {};
    const leftBehind = new Map<string, string>();
    try {
      const outputDir = await createNodeDir(this.run.runDir, step.position, step.node);
      outcome.outputDir = outputDir;
      assertRunnable(step.node);
      const adapter = getAdapter(moduleId);
      if (!adapter) throw new Error(`未实现的节点适配器: ${moduleId}`);

      const setStats = (stats: string) => void Object.assign(outcome, { stats });
      const waitHandle = await adapter.run({ ...this.contextOf(step, outputDir), leftBehind, setStats });
      outcome.leftBehind = listOf(leftBehind);
      if (!waitHandle) logInfo("MAIN", `[workflow] 节点完成 ${moduleId} → ${outputDir}`);
      return this.saveNode(step, { ...outcome, status: waitHandle ? "waiting" : "done", waitHandle });
    } catch (error) {
      logFailure(`节点失败 ${moduleId}`, error);
      return this.saveNode(step, {
        ...outcome,
        status: "failed",
        error: errorMessage(error),
        leftBehind: listOf(leftBehind),
      });
    }
  }

  private resume(): void {
    if (this.isCutShort()) {
      this.endCancelled();
    } else {
      this.save({ status: "running" });
      this.startLoop("恢复后续跑异常");
    }
  }

  private fail(error: unknown, step?: Step): void {
    this.host.release(this);
    if (step) this.saveNode(step, { status: "failed", error: errorMessage(error) });
    if (this.isCancelled()) {
      logInfo("MAIN", `[workflow] run=${this.run.id} 已取消`);
    } else {
      logFailure(`run=${this.run.id} 失败`, error);
      this.save({ status: "failed", error: errorMessage(error) });
    }
  }

  private end(patch: RunPatch): void {
    this.host.release(this);
    this.save(patch);
  }

  private endCancelled(): void {
    this.host.release(this);
    logInfo("MAIN", `[workflow] run=${this.run.id} 已取消（当前节点完成后停止）`);
  }

  private isCancelled(): boolean {
    return this.run.status === "cancelled";
  }

  /** A cancel that came too late for the last node has stopped nothing. */
  private isCutShort(): boolean {
    return this.isCancelled() && this.nextStep() !== undefined;
  }

  /** The run's status stays "waiting" while a decision is carried out; its node's does not. */
  private isWaiting(): boolean {
    const { status, nodeStates } = this.run;
    return status === "waiting" && nodeStates.every((state) => state.status !== "running");
  }

  private nextStep(): Step | undefined {
    const state = firstUnfinished(this.run.nodeStates);
    return state && this.stepAt(this.run.nodeStates.indexOf(state), state.nodeId);
  }

  private stepOf(nodeId: string): Step {
    return this.stepAt(
      this.run.nodes.findIndex(({ id }) => id === nodeId),
      nodeId,
    );
  }

  private stepAt(position: number, nodeId: string): Step {
    const [node, state] = [this.run.nodes[position], this.run.nodeStates[position]];
    if (!node || !state) throw new AppError("E_NOT_FOUND", `节点不存在: ${nodeId}`);
    return { position, node, state };
  }

  private contextOf({ position, node }: Step, outputDir: string): Omit<NodeContext, "leftBehind"> {
    const { run } = this;
    return {
      runId: run.id,
      nodeId: node.id,
      inputDir: inputDirOf(run, position),
      outputDir,
      config: node.config,
      node,
      follow: ({ taskId, promise }) => {
        this.taskId = taskId;
        if (this.isCancelled()) taskManager.cancel(taskId);
        return promise;
      },
      signal: this.cancellation.signal,
    };
  }

  private saveNode({ position, state }: Step, change: Partial<WorkflowNodeRunState>): WorkflowNodeRunState {
    const changed = { ...state, ...change };
    this.save({ nodeStates: this.run.nodeStates.with(position, changed) });
    return changed;
  }

  /** Stored first, so that no page hears of a change that a crash could take back. */
  private save(patch: RunPatch): void {
    this.run = workflowStore.updateRun(this.run.id, patch);
    this.host.announce(this.run);
  }
}

function listOf(leftBehind: NodeContext["leftBehind"]): WorkflowNodeRunState["leftBehind"] {
  return leftBehind.size > 0 ? Array.from(leftBehind, ([file, error]) => ({ file, error })) : undefined;
}

export function logFailure(what: string, error: unknown): void {
  const { message, stack } = describeError(error);
  logError("MAIN", `[workflow] ${what}: ${message}`, stack);
}
