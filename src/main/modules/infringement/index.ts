export { summaryOfBatch } from "./detection/summaries";
export { InfringementTask } from "./detection/task";
export { registerInfringementIpc } from "./ipc";
export { discardUnpackedPackages } from "./packages/open";
export { copyChecked, copyUnique } from "./result-export";
