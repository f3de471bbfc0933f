import { AppError } from "@shared/errors";
import { connectionState, getRemoteLibraryRoot, isRemoteConnected } from "./connection";

const LEFT_TO_HOST = "协作模式下不能执行该操作，请在主机上操作";

/** Refuses what a partner leaves to its host, also while the host is lost. */
export function assertNotPartner(): void {
  if (isRemoteConnected()) throw new AppError("E_REMOTE_READONLY", LEFT_TO_HOST);
}

/**
 * Refuses work that must not run on a copy of a host's library: its records describe another machine's disk,
 * and the next refresh wipes whatever is written into it. Nor on a folder that another computer is writing.
 */
export function assertLocalLibrary(): void {
  const { libraryOpenOn } = connectionState;
  if (libraryOpenOn !== null) {
    throw new AppError("E_STATE", `图库正在电脑「${libraryOpenOn}」上使用，这里暂时只能查看`);
  }
  assertOwnRecords();
}

/** `assertLocalLibrary` for what only reads the library's files. */
export function assertOwnRecords(): void {
  if (!holdsHostCopy()) return;
  const isRestoreOwed = connectionState.snapshotActive && !connectionState.current;
  throw new AppError(
    "E_REMOTE_READONLY",
    isRestoreOwed
      ? "本机数据尚未恢复，图库暂时只读。请在「设置 → 多人协作」中恢复本地备份；如果备份已损坏，请先把备份文件移走再恢复"
      : LEFT_TO_HOST,
  );
}

/** While it does, whatever this machine keeps by image id (labels, above all) means other images. */
export function holdsHostCopy(): boolean {
  return getRemoteLibraryRoot() !== null;
}
