export { VECTOR_FAILED } from "./destination";
export { registerImportIpc } from "./ipc";
export { ImportTask, submitImportTask } from "./task";
