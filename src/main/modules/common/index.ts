export { pickModelFile } from "./dialogs";
export { registerCommonIpc } from "./ipc";
export { registerLoggerIpc } from "./logger-ipc";
