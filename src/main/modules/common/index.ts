export { registerCommonIpc } from "./ipc";
export { registerLoggerIpc } from "./logger-ipc";
