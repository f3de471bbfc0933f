export { TaskProgressCompact } from "./task-progress-compact";
export { TaskProgressItem, TaskProgressList } from "./task-progress-list";
