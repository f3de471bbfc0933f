import { ipcHandle } from "@main/ipc";
import { syncService } from "./sync-service";
import { submitSyncTask } from "./task";

export function registerInventoryIpc(): void {
  ipcHandle("sync:startup-check", () => syncService.startupCheck());
  ipcHandle("sync:full-scan", submitSyncTask);
  ipcHandle("sync:apply", (resolutions) => syncService.applyResolutions(resolutions));
  ipcHandle("sync:last-report", () => syncService.lastReport);
}
