export { exportLogs } from "./export";
export {
  describeError,
  initGlobalErrorCapture,
  logError,
  logInfo,
  logWarn,
} from "./log";
export { listUploadProviders, registerLogUploader, uploadToCloud } from "./upload";
