import { AppError } from "@shared/errors";
import { getRemoteLibraryRoot } from "./connection";

/**
 * Refuses work that must not run on a copy of a host's library: its records describe another machine's disk,
 * and the next refresh wipes whatever is written into it.
 */
export function assertLocalLibrary(): void {
  if (getRemoteLibraryRoot() !== null) {
    throw new AppError("E_REMOTE_READONLY", "远程模式下不可执行该操作，请在主机上操作");
  }
}
