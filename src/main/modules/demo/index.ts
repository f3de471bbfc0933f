export { registerDemoIpc } from "./ipc";
