// Whoever exports on a reviewer's behalf passes the request on whole: its `scannedAt` names the batch that
// was reviewed.

export { registerDedupeIpc } from "./ipc";
export { dedupeService, type PipelineResult } from "./service";
export { submitDedupeTask } from "./task";
