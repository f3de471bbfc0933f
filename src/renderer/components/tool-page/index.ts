export { ResultPanel } from "./result-panel";
export { SourceList } from "./source-list";
export { TaskProgressStrip } from "./task-progress-strip";
export { ToolPage } from "./tool-page";
