export { syncService } from "./sync-service";
export { SyncTask, submitSyncTask } from "./task";
