export { registerInventoryIpc } from "./ipc";
export { syncService } from "./sync-service";
export { SyncTask } from "./task";
