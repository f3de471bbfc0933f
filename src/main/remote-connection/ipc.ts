/*
 * Binds the remote channels to the functions that connect, restore, forward calls and move files.
 * It holds no state of its own: registerRemoteIpc has to run once the program starts, and from
 * then on a request goes from its channel straight to the function named beside it.
 */
import { ipcHandle } from "@main/ipc";
import { status } from "@main/services/connection-state";
import { backupStatus } from "./backup";
import { connect, disconnect, reconnectNow, refreshSnapshot, restoreBackupManually } from "./connection";
import { scanServers } from "./discovery";
import { invokeRemote } from "./forwarding";
import { downloadFiles } from "./host-files";
import { uploadBegin, uploadFile, uploadStatus } from "./uploads";

export function registerRemoteIpc(): void {
  ipcHandle("remote:scan", scanServers);
  ipcHandle("remote:connect", connect);
  ipcHandle("remote:disconnect", disconnect);
  ipcHandle("remote:status", status);
  ipcHandle("remote:reconnect", reconnectNow);
  ipcHandle("remote:refresh-snapshot", refreshSnapshot);
  ipcHandle("remote:restore-backup", restoreBackupManually);
  ipcHandle("remote:backup-status", backupStatus);

  // Functions that take plain values get the request object unpacked here; those passed by name
  // receive it as ipcHandle hands it over.
  ipcHandle("remote:invoke", ({ channel, args }) => invokeRemote(channel, args));
  ipcHandle("remote:upload-begin", uploadBegin);
  ipcHandle("remote:upload-status", ({ stageDir }) => uploadStatus(stageDir));
  ipcHandle("remote:upload-file", uploadFile);
  ipcHandle("remote:download-files", ({ paths, destDir }) => downloadFiles(paths, destDir));
}
