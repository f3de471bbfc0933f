export { scheduleAutoCheck } from "./auto-check";
export { registerUpdaterIpc } from "./ipc";
