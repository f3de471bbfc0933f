// Private, flat copies of scattered files, for the features that take one folder as their input, and the
// reclaiming of such temporary folders. This service is used before the database opens and knows none of its
// users: they tell it what they need through `holdStageDir`.

export { assertRoomForUpload } from "./copier";
export { dedupeFilename, FilenameSet, validateStageFilename } from "./names";
export {
  CONVERT_EXPORT_TMP_PREFIX,
  DEDUPE_EXPORT_TMP_PREFIX,
  GALLERY_EXPORT_TMP_PREFIX,
  isSharedTempPath,
  isValidStageDir,
  pickStageDir,
  stageRoot,
} from "./paths";
export {
  batchPathsBehind,
  beginStageSession,
  cleanupStage,
  discardCopy,
  holdStageDir,
  noteSourceName,
  originalOf,
  resumeStageSession,
  sourceNameOf,
  touchStageSession,
} from "./sessions";
export { stageFilesFromPaths } from "./stage-files";
export {
  purgeTempArtifacts,
  registerExportTmpDir,
  startTempSweeper,
  stopTempSweeper,
  sweepStaleTempArtifacts,
  TEMP_ARTIFACT_MAX_IDLE_MS,
  touchExportTmpDir,
} from "./sweeper";
