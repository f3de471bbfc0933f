export { registerImportIpc } from "./ipc";
export {
  holdStageDir,
  isSharedTempPath,
  purgeTempArtifacts,
  startTempSweeper,
  stopTempSweeper,
} from "./staging";
export { ImportTask, submitImportTask } from "./task";
