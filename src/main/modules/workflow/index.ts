export { workflowEngine } from "./engine";
export { registerWorkflowIpc } from "./ipc";
