export { registerSuperResIpc } from "./ipc";
export { SuperResTask } from "./task";
