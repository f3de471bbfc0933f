import type {
  DiscoveredServer,
  LanServerStatus,
  RemoteBackupStatus,
  RemoteConnectParams,
  RemoteStatus,
} from "@shared/api/lan";
import type { StagedFile } from "@shared/types";
import type { IpcResult, Nothing } from "./results";

export interface LanChannels {
  "server:status": { args: []; result: LanServerStatus };

  "remote:connect": { args: [RemoteConnectParams]; result: RemoteStatus };
  "remote:disconnect": { args: []; result: RemoteStatus };
  "remote:status": { args: []; result: RemoteStatus };
  /** Tries to reconnect now, without waiting for the next heartbeat. */
  "remote:reconnect": { args: []; result: RemoteStatus };
  /** Forwards a request to the host. The result is the host's own envelope, which may be a failure. */
  "remote:invoke": { args: [{ channel: string; args: unknown[] }]; result: IpcResult<unknown> };
  /** Finds hosts by mDNS. */
  "remote:scan": { args: []; result: DiscoveredServer[] };
  /** Opens a staging folder on the host. */
  "remote:upload-begin": { args: []; result: { stageDir: string } };
  /** What the host's staging folder holds already, so that a resumed upload can skip it. */
  "remote:upload-status": {
    args: [{ stageDir: string }];
    result: { files: StagedFile[] };
  };
  /** Uploads a file of this machine into the host's staging folder. */
  "remote:upload-file": {
    args: [{ stageDir: string; path: string; filename: string; kind?: "clip-template" }];
    result: { path: string; sizeBytes: number };
  };
  /** Only files of the host's staging and temporary export folders can be fetched. */
  "remote:download-files": {
    args: [{ paths: string[]; destDir: string }];
    result: { downloaded: number; failed: string[] };
  };
  "remote:refresh-snapshot": { args: []; result: Nothing };
  /** Brings this machine's own data back; refused while connected. */
  "remote:restore-backup": { args: []; result: RemoteStatus };
  "remote:backup-status": { args: []; result: RemoteBackupStatus };
}
