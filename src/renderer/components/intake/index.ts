export { ClearButton } from "./clear-button";
export { DragOverlay } from "./drag-overlay";
export { EmptyState } from "./empty-state";
export { PathChip } from "./path-chip";
export { PreviewCard } from "./preview-card";
export { PreviewGrid } from "./preview-grid";
export { ScanNotice } from "./scan-notice";
export { SkippedInfoTag } from "./skipped-info-tag";
