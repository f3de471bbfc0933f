export { summaryOfBatch } from "./detection/summaries";
export { InfringementTask } from "./detection/task";
export { registerInfringementIpc } from "./ipc";
export { copyUnique } from "./result-export";
