export { type ComponentKind, reloadLocalTier } from "./component-downloads";
export { ComponentEmptyState } from "./component-empty-state";
export { DownloadProgressBar } from "./download-progress-bar";
export { type RunningDownload, trackDownload, useDownloadStore } from "./download-store";
export { resumeDownloads } from "./resume-downloads";
export { COMPONENT_KINDS, type ComponentDownload, useComponentDownload } from "./use-component-download";
