export { BatchBar, Parameter } from "./batch-bar";
export { BatchSourceActions, BatchSources } from "./batch-sources";
export { ResultPanel } from "./result-panel";
export { SourceList } from "./source-list";
export { foretellOutputs, type NameOutput, StartConfirmation } from "./start-confirmation";
export { summaryLine } from "./summary-line";
export { TaskProgressStrip } from "./task-progress-strip";
export { ToolPage } from "./tool-page";
export { useBatchTool } from "./use-batch-tool";
