import { ipcEvents } from "@main/ipc";
import { status } from "@main/services/connection-state";
import type { RemoteStatus } from "@shared/api";

let heldStartFailure: string | undefined;

export function announceStatus(): RemoteStatus {
  ipcEvents.emit("remote:changed", status());
  return status();
}

/** While there is no window yet that could be told. */
export function holdStartFailure(error: string): void {
  heldStartFailure = error;
}

/** A page asks for the status once it has subscribed to the connection's events. */
export function statusForPage(): RemoteStatus {
  if (heldStartFailure !== undefined) ipcEvents.emit("remote:restore-failed", { error: heldStartFailure });
  heldStartFailure = undefined;
  return status();
}
