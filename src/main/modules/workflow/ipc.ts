/*
 * Connects the workflow channels to the code behind them. Presets are read and written directly in
 * the store, while requests about runs go through the engine, which holds the live ones. Each
 * change that the engine announces is passed on as an IPC event.
 */
import { ipcEvents, ipcHandle } from "@main/ipc";
import { AppError } from "@shared/errors";
import type { IpcArgs } from "@shared/ipc";
import type { WorkflowDef } from "@shared/types";
import { workflowEngine } from "./engine";
import { workflowStore } from "./repository";
import { assertFolderSafeNodes } from "./rules";

export function registerWorkflowIpc(): void {
  ipcHandle("workflow:list", () => workflowStore.listWorkflows());
  ipcHandle("workflow:get", ({ id }) => workflowStore.getWorkflow(id));
  ipcHandle("workflow:save", saveWorkflow);
  ipcHandle("workflow:delete", ({ id }) => deleteWorkflow(id));

  ipcHandle("workflow:run-start", (params) => workflowEngine.startRun(params));
  ipcHandle("workflow:run-continue", (params) => workflowEngine.continueRun(params));
  ipcHandle("workflow:run-skip", ({ runId, nodeId }) => workflowEngine.skipNode(runId, nodeId));
  ipcHandle("workflow:run-cancel", ({ runId }) => workflowEngine.cancelRun(runId));
  ipcHandle("workflow:run-retry", ({ runId, nodeId }) => workflowEngine.retryNode(runId, nodeId));
  ipcHandle("workflow:run-status", ({ runId }) => workflowEngine.getRun(runId));
  ipcHandle("workflow:run-list", ({ workflowId, limit }) => workflowEngine.listRuns(workflowId, limit));

  workflowEngine.on("run-updated", (run) => ipcEvents.emit("workflow:run-updated", run));
}

function saveWorkflow({ id, name, nodes }: IpcArgs<"workflow:save">[0]): WorkflowDef {
  // Checked before anything is stored, because nodes give their folders their names.
  assertFolderSafeNodes(nodes);
  // On an update, absent nodes stay undefined and the store keeps its list; a new preset starts
  // with an empty one.
  return id
    ? workflowStore.updateWorkflow(id, { name, nodes })
    : workflowStore.createWorkflow(name, nodes ?? []);
}

function deleteWorkflow(id: string): void {
  // Only running and waiting runs block the deletion; failed ones are deleted along with the
  // preset and can't be retried afterwards.
  if (workflowStore.listUnfinishedRuns().some(({ workflowId }) => workflowId === id)) {
    throw new AppError("E_STATE", "这个工作流还有运行没有结束，请先完成或取消那次运行，再删除");
  }
  workflowStore.deleteWorkflow(id);
  workflowStore.deleteRunsByWorkflow(id);
}
