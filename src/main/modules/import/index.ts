export { VECTOR_FAILED } from "./destination";
export { registerImportIpc } from "./ipc";
export {
  CONVERT_EXPORT_TMP_PREFIX,
  DEDUPE_EXPORT_TMP_PREFIX,
  dedupeFilename,
  FilenameSet,
  GALLERY_EXPORT_TMP_PREFIX,
  holdStageDir,
  isSharedTempPath,
  noteSourceName,
  purgeTempArtifacts,
  registerExportTmpDir,
  resumeStageSession,
  stageRoot,
  startTempSweeper,
  stopTempSweeper,
  validateStageFilename,
} from "./staging";
export { ImportTask, submitImportTask } from "./task";
