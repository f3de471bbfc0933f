import type { IpcArgs, IpcChannel, IpcData } from "@shared/ipc";
import type { WorkflowModuleId, WorkflowNodeDef, WorkflowRun } from "@shared/types";
import { vi } from "vitest";

type Request = <C extends IpcChannel>(channel: C, ...args: IpcArgs<C>) => Promise<IpcData<C>>;

/** Its id is its module's, and only the import is required. */
export function node(moduleId: WorkflowModuleId, config: WorkflowNodeDef["config"] = {}): WorkflowNodeDef {
  return { id: moduleId, moduleId, required: moduleId === "import", config };
}

/** Drives workflows through their channels: give it `app.request`, or the unit tests' `request`. */
export function workflows(request: Request) {
  /** The run once it waits or has ended. */
  const settled = (runId: string): Promise<WorkflowRun> =>
    vi.waitUntil(
      async () => {
        const run = await request("workflow:run-status", { runId });
        return run?.status !== "running" && run;
      },
      { timeout: 30_000, interval: 10 },
    );

  async function start(sourceDir: string, nodes: WorkflowNodeDef[], skipNodeIds?: string[]): Promise<string> {
    const { id } = await request("workflow:save", { name: "去重 → 入库", nodes });
    return (await request("workflow:run-start", { workflowId: id, sourceDir, skipNodeIds })).runId;
  }

  return {
    start,
    settled,
    run: async (...args: Parameters<typeof start>) => settled(await start(...args)),
    async decide({ id: runId }: WorkflowRun, nodeId: string, decision?: unknown): Promise<WorkflowRun> {
      await request("workflow:run-continue", { runId, nodeId, decision });
      return settled(runId);
    },
    async retry(runId: string, nodeId: string): Promise<WorkflowRun> {
      await request("workflow:run-retry", { runId, nodeId });
      return settled(runId);
    },
  };
}

/** Such as "failed: done failed pending". */
export function outline({ status, nodeStates }: WorkflowRun): string {
  return `${status}: ${nodeStates.map((state) => state.status).join(" ")}`;
}
