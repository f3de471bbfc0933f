export type { ComponentKind } from "./component-downloads";
export { ComponentEmptyState } from "./component-empty-state";
export { DownloadProgressBar } from "./download-progress-bar";
export { type ComponentDownload, useComponentDownload } from "./use-component-download";
