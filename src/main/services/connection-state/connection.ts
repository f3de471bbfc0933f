// This machine's connection to a LAN host. None can be made yet, so it always works on its own library.
import type { RemoteStatus } from "@shared/api";

export function status(): RemoteStatus {
  return { mode: "local", baseUrl: null, serverInfo: null, error: null };
}

/**
 * The host's library root while the local database holds a copy of the host's library, else null. It is the
 * empty text when the host has no root, so compare with null.
 */
export function getRemoteLibraryRoot(): string | null {
  return null;
}
