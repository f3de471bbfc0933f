import { ipcHandle } from "@main/ipc";
import { status } from "@main/services/connection-state";

export function registerRemoteIpc(): void {
  ipcHandle("remote:status", status);
}
