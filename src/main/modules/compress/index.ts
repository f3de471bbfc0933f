export { registerCompressIpc } from "./ipc";
export { CompressTask } from "./task";
