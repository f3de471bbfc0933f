export { registerSegmentIpc } from "./ipc";
