export { type ClientInfo, exportLogs, getClientInfo } from "./export";
export {
  describeError,
  initGlobalErrorCapture,
  type LogLevel,
  type LogSource,
  logError,
  logInfo,
  logWarn,
} from "./log";
export { type LogUploader, listUploadProviders, registerLogUploader, uploadToCloud } from "./upload";
