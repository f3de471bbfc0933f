// This machine's connection to a LAN host, as everybody may ask it. Only `remote-connection` changes it.

import type { LanHandshakeInfo, RemoteConnectParams, RemoteStatus } from "@shared/api";

export interface RemoteConnection extends RemoteConnectParams {
  /** The last handshake. Null after a start, until the host of the last run has answered. */
  serverInfo: LanHandshakeInfo | null;
}

interface ConnectionState {
  current: RemoteConnection | null;
  /** The host is lost for now. It means nothing without `current`. */
  disconnected: boolean;
  lastError: string | null;
  /** The library tables hold a host's copy. They do so without a connection too, until the restore ends. */
  snapshotActive: boolean;
  /** Another computer that has this one's library folder open, for as long as this one must not write it. */
  libraryOpenOn: string | null;
}

export const connectionState: ConnectionState = {
  current: null,
  disconnected: false,
  lastError: null,
  snapshotActive: false,
  libraryOpenOn: null,
};

export function status(): RemoteStatus {
  const { current, disconnected, lastError: error } = connectionState;
  if (!current) return { mode: "local", baseUrl: null, serverInfo: null, error };
  const { baseUrl, serverInfo } = current;
  return { mode: disconnected ? "disconnected" : "remote", baseUrl, serverInfo, error };
}

/** Also while the host is lost. */
export function isRemoteConnected(): boolean {
  return connectionState.current !== null;
}

/**
 * The host's library root while the local database holds a copy of the host's library, else null. It is the
 * empty text when the host has no root or has not been reached yet, so compare with null.
 */
export function getRemoteLibraryRoot(): string | null {
  const { snapshotActive, current } = connectionState;
  return snapshotActive ? (current?.serverInfo?.libraryRoot ?? "") : null;
}
