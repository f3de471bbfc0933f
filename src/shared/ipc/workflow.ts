/*
 * Types the calls that keep workflow definitions and drive their runs. Starting a run answers with
 * a `runId`, which the skip, cancel, retry and status calls then take; skip and retry also name
 * the node they act on. The steering calls answer with nothing, so a caller learns their effect by
 * asking for the run's status, which may be null.
 */
import type {
  WorkflowDef,
  WorkflowNodeDef,
  WorkflowRun,
  WorkflowRunContinueParams,
  WorkflowRunStartParams,
} from "@shared/types";
import type { Nothing } from "./results";

export interface WorkflowChannels {
  "workflow:list": { args: []; result: WorkflowDef[] };
  "workflow:get": { args: [{ id: string }]; result: WorkflowDef | null };
  "workflow:save": { args: [{ id?: string; name: string; nodes: WorkflowNodeDef[] }]; result: WorkflowDef };
  "workflow:delete": { args: [{ id: string }]; result: Nothing };
  "workflow:run-start": { args: [WorkflowRunStartParams]; result: { runId: string } };
  "workflow:run-continue": { args: [WorkflowRunContinueParams]; result: Nothing };
  "workflow:run-skip": { args: [{ runId: string; nodeId: string }]; result: Nothing };
  "workflow:run-cancel": { args: [{ runId: string }]; result: Nothing };
  "workflow:run-retry": { args: [{ runId: string; nodeId: string }]; result: Nothing };
  "workflow:run-status": { args: [{ runId: string }]; result: WorkflowRun | null };
  "workflow:run-list": { args: [{ workflowId?: string; limit?: number }]; result: WorkflowRun[] };
}
