export { summaryOfBatch } from "./detection/summaries";
export { InfringementTask } from "./detection/task";
export { copyChecked, copyUnique } from "./export/result-export";
export { registerInfringementIpc } from "./ipc";
export { discardUnpackedPackages } from "./packages/open";
