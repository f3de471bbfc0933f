// What a host, which serves its library on the local network, and its partners agree on.

import type { IpcError } from "@shared/ipc/results";

/** Raised by one at every incompatible change; a host refuses a partner of another version. */
export const LAN_API_VERSION = 3;
export const DEFAULT_LAN_PORT = 5231;
/** "/api/ping" and "/api/invoke/:channel" lie outside it. */
export const LAN_API_PREFIX = "/api/v1";
export const LAN_MDNS_TYPE = "_gravomi._tcp";

/** A partner needs the first two to connect at all, and adapts to the others. */
export const LAN_FEATURES = {
  galleryRead: "gallery.read",
  snapshot: "snapshot",
  /** The host tells its library generation, by which a partner notices a change during its pull. */
  snapshotGeneration: "snapshot.generation",
  writeImport: "write.import",
  writeDedupe: "write.dedupe",
} as const;

export type LanFeature = (typeof LAN_FEATURES)[keyof typeof LAN_FEATURES];

/** What this version declares as a host. */
export const LAN_FEATURES_V2: readonly LanFeature[] = Object.values(LAN_FEATURES);

export interface LanHandshakeInfo {
  apiVersion: number;
  appVersion: string;
  serverName: string;
  features: string[];
  /** Absolute on the host; empty when it has none configured. */
  libraryRoot: string;
  /** What made the host's vectors; the version is empty while they await a rebuild. Older hosts leave it out. */
  vectorSpace?: { specVersion: string; modelIdentity: string };
}

/** The body of every answer with an HTTP error status. */
export interface LanErrorEnvelope {
  error: IpcError;
}

/** This machine as a host. */
export interface LanServerStatus {
  enabled: boolean;
  running: boolean;
  /** Null while not running, like `lanUrl`. */
  port: number | null;
  lanUrl: string | null;
  /** For partners that do not reach `lanUrl`: this machine's addresses on its other networks. */
  otherLanUrls: string[];
  /** What a partner must present; null while server mode is off. */
  token: string | null;
  /** Why the last start failed. */
  error: string | null;
}

export interface RemoteConnectParams {
  /** "http://{address}:{port}" */
  baseUrl: string;
  token: string;
}

/** This machine as a partner. */
export interface RemoteStatus {
  /** "disconnected": the host was lost, and what only it can answer is refused while reconnecting goes on. */
  mode: "local" | "remote" | "disconnected";
  baseUrl: string | null;
  /** The last handshake. */
  serverInfo: LanHandshakeInfo | null;
  /** Why the last connection failed. */
  error: string | null;
}

export interface DiscoveredServer {
  name: string;
  baseUrl: string;
  port: number;
}

/** Whether a partner can get its own data back. */
export interface RemoteBackupStatus {
  /** A backup file exists, or a restore is pending. */
  available: boolean;
  /** ISO time of the backup file. */
  savedAt: string | null;
}
