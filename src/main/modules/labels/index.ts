export { registerLabelIpc } from "./ipc";
