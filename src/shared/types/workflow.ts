// A workflow is a linear chain of steps ("nodes"), each reading the output folder of the one before.

import type { DatabaseTime, FileFailure, IsoTime, OutputFormat, PixelSize } from "./common";
import type { ConvertCompressOptions, ConvertSuperResOptions } from "./convert";
import type { RiskPreset } from "./risk";

export type WorkflowModuleId =
  "dedupe" | "infringement" | "convert" | "removebg" | "superres" | "compress" | "import";

/** A saved preset. */
export interface WorkflowDef {
  id: string;
  name: string;
  /** In the order of execution. */
  nodes: WorkflowNodeDef[];
  createdAt: DatabaseTime;
  updatedAt: DatabaseTime;
}

export interface WorkflowNodeDef {
  /** Unique within the preset. */
  id: string;
  moduleId: WorkflowModuleId;
  /** A required step cannot be skipped. */
  required: boolean;
  /** Its form is the module's own. A stored preset may lack any field, so the module fills in defaults. */
  config: Record<string, unknown>;
}

/** The place that a step's configuration names. Its ids mean other records in another library. */
export interface WorkflowTarget {
  storeId?: number;
  categoryId?: number;
  groupId?: number;
  /** The address of the host whose library it lies in; absent for this machine's own. */
  hostUrl?: string;
}

export interface DedupeNodeConfig {
  /** Whether the decision page also compares with the archive; true when a stored preset lacks it. */
  galleryDedupe: boolean;
  /** The target of that comparison; without it the decision page asks. */
  storeId?: number;
  categoryId?: number;
  /** Reserved. */
  galleryScope?: "all" | { groups?: string[]; labels?: string[] };
}

export interface InfringementNodeConfig {
  /** True when a stored preset lacks it. */
  local: boolean;
  /** False when a stored preset lacks it. */
  cloud: boolean;
  /** None means those of the settings. */
  cloudServices: string[];
  /** Default "standard". */
  preset?: RiskPreset;
  policy: InfringementPolicy;
  /** Of older presets; read only when `policy` is missing. */
  onHighRisk?: "block" | "auto-remove";
}

export type InfringementPolicy =
  /** Waits while a "reject" image is unreviewed; passes the "ready" and "check" images on. */
  | "block"
  /** Passes the same images on without waiting. */
  | "auto-remove"
  /** Waits when any image is not "ready"; passes only the "ready" ones on. */
  | "review-only";

export interface ConvertNodeConfig {
  /** Wins over the size preset of `storeId` and `categoryId`. */
  customTarget?: PixelSize;
  storeId?: number;
  categoryId?: number;
  /** Default "png". */
  format?: OutputFormat;
  /** 1 to 100, default 90. */
  jpgQuality?: number;
  /** Default "{name}". */
  filenameTemplate?: string;
  superRes?: ConvertSuperResOptions;
  compress?: ConvertCompressOptions;
}

/** A "waiting" run needs a decision and survives a restart; a "running" one is failed by it. */
export type WorkflowRunStatus = "running" | "waiting" | "done" | "failed" | "cancelled";

export interface WorkflowRun {
  id: string;
  workflowId: string;
  /** The preset's present name. */
  workflowName: string;
  status: WorkflowRunStatus;
  sourceDir: string;
  /** Holds the output folders of the steps. */
  runDir: string;
  /** The steps that it began with. A later edit of the preset does not redirect a batch that is on its way. */
  nodes: WorkflowNodeDef[];
  /** Index into `nodeStates` of the step reached. */
  currentNodeIdx: number;
  nodeStates: WorkflowNodeRunState[];
  error?: string;
  createdAt: DatabaseTime;
  updatedAt: DatabaseTime;
  /** Set when the run ends as "done" or "cancelled". */
  finishedAt?: IsoTime | null;
}

export type WorkflowNodeStatus = "pending" | "running" | "waiting" | "done" | "skipped" | "failed";

export interface WorkflowNodeRunState {
  nodeId: string;
  status: WorkflowNodeStatus;
  /** Absent for a step that never started. */
  outputDir?: string;
  /** One short line for the run view. */
  stats?: string;
  error?: string;
  /** The images that the step could not handle, and that no later step gets. */
  leftBehind?: FileFailure[];
  /** Of a step that has waited. */
  waitHandle?: NodeWaitHandle;
}

/** Ties a review to the step's own check, whichever checks end while it waits. */
export interface NodeWaitHandle {
  /** The `batchId` of an infringement check, the `scannedAt` of a duplicate check. */
  resultId: string;
}

export interface WorkflowRunStartParams {
  workflowId: string;
  sourceDir: string;
  /** Honoured only for steps that are not required. */
  skipNodeIds?: string[];
}

export interface WorkflowRunContinueParams {
  runId: string;
  /** The waiting step. */
  nodeId: string;
  /** Its form is the module's own: "dedupe" reads `exclude`, the file names to leave out. */
  decision?: unknown;
}
