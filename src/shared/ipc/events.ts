import type { RemoteStatus } from "@shared/api/lan";
import type { AppSettings, CapabilityStatus, TaskProgress, WorkflowRun } from "@shared/types";

/** What the main process sends to every open window, with each event's payload. */
export interface IpcEventMap {
  /** The task is queued; its turn may come later. */
  "task:started": TaskEvent;
  "task:progress": TaskProgress;
  "task:finished": TaskEvent & { result?: unknown };
  "task:failed": TaskEvent & { error: string };
  "task:cancelled": TaskEvent;

  "settings:changed": AppSettings;
  /** Another computer has begun or ceased to keep this one from writing the library. */
  "library:open-elsewhere": { computer: string | null };
  "capabilities:changed": CapabilityStatus;

  "embedding:download-progress": DownloadProgress & { modelId?: string; kind?: string };
  "superres:download-progress": DownloadProgress;
  "removebg:download-progress": DownloadProgress;
  /** Two files, one after the other; `phase` keeps a progress bar from jumping back to zero. */
  "segment:download-progress": DownloadProgress & { phase: "encoder" | "decoder" };

  "remote:changed": RemoteStatus;
  /** The host's changes have arrived: pages reload their data. */
  "remote:snapshot-refreshed": undefined;

  "updater:found": {
    hasUpdate: boolean;
    version: string;
    releaseNotes?: string;
    downloadUrl: string;
    fileName?: string;
    currentVersion: string;
    platform: string;
  };
  "workflow:run-updated": WorkflowRun;
}

interface TaskEvent {
  taskId: string;
  /** Also in the end events, so that a page that missed the start can still create its record. */
  type: string;
}

export interface DownloadProgress {
  done: number;
  total: number;
}
