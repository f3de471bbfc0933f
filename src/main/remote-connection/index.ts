export { registerRemoteIpc } from "./ipc";
