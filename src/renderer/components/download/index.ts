export { type ComponentKind, reloadLocalTier } from "./component-downloads";
export { ComponentEmptyState } from "./component-empty-state";
export { DownloadProgressBar } from "./download-progress-bar";
export { type DownloadKind, type RunningDownload, trackDownload, useDownloadStore } from "./download-store";
export { COMPONENT_KINDS, type ComponentDownload, useComponentDownload } from "./use-component-download";
