export { type RunPatch, workflowStore } from "./store";
