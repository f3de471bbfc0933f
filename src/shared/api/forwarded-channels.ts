import type { IpcChannel } from "@shared/ipc";

/** Reads that a partner has answered from the host's data. */
const LAN_REMOTE_READONLY_CHANNELS: readonly IpcChannel[] = [
  "stores:list",
  "categories:list",
  "groups:list",
  "images:list",
  "images:list-ids",
  "images:detail",
  "images:thumb-path",
];

/** Work that the host does for a partner, so that two machines never write one library at once. */
export const LAN_REMOTE_WRITE_CHANNELS: readonly IpcChannel[] = [
  "import:scan-folder",
  "import:stage-files",
  "import:cleanup-stage",
  "import:upload-begin",
  "import:run",
  "dedupe:run",
  "dedupe:result",
  "dedupe:result-v2",
  "dedupe:clear-result",
  "dedupe:export",
  "dedupe:export-details",
  "dedupe:thumb",
  "dedupe:thumb-batch",
  "images:export",
  "placements:precheck",
  "placements:reuse",
  "convert:start-session",
  "convert:update-session",
  "convert:cleanup",
  "convert:export",
  "convert:template-upload",
  "convert:template-delete",
  "tasks:list",
  "tasks:history",
  "tasks:startup-interrupted",
  "tasks:cancel",
];

/** A partner's pages send exactly these through "remote:invoke", and its main process admits no other. */
export const LAN_REMOTE_FORWARD_CHANNELS: readonly IpcChannel[] = [
  ...LAN_REMOTE_READONLY_CHANNELS,
  ...LAN_REMOTE_WRITE_CHANNELS,
];
