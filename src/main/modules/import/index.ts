export { VECTOR_FAILED } from "./destination";
export { registerImportIpc } from "./ipc";
export { assertLibraryTakes, ImportTask, submitImportTask } from "./task";
