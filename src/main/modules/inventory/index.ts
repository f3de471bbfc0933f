export { registerInventoryIpc } from "./ipc";
export { renewThumbnailOf } from "./repair";
export { syncService } from "./sync-service";
export { SyncTask } from "./task";
