export { purgeRemoveBgLeftovers } from "./folders";
export { registerRemoveBgIpc } from "./ipc";
export { RemoveBgTask } from "./task";
