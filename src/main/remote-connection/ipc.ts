import { ipcHandle } from "@main/ipc";
import { status } from "./connection";

export function registerRemoteIpc(): void {
  ipcHandle("remote:status", status);
}
