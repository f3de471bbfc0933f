export { registerImportIpc } from "./ipc";
export { isSharedTempPath, purgeTempArtifacts, startTempSweeper, stopTempSweeper } from "./staging";
export { ImportTask, submitImportTask } from "./task";
