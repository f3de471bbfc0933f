export { wireTaskEvents } from "./events";
export { writeToLibrary } from "./library-write";
export { type SubmittedTask, TaskManager, taskManager } from "./manager";
export { runWithSignal, taskSignal } from "./signal";
export { type Task, TaskCancelledError, type TaskContext, throwIfCancelled } from "./task";
export { runWorkerPool } from "./worker-pool";
