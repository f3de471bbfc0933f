export { registerTrashIpc } from "./ipc";
