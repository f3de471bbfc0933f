/*
 * Sends the current connection status as remote:changed and returns it to the caller.
 */
import { ipcEvents } from "@main/ipc";
import { status } from "@main/services/connection-state";
import type { RemoteStatus } from "@shared/api";

export function announceStatus(): RemoteStatus {
  ipcEvents.emit("remote:changed", status());
  return status();
}
