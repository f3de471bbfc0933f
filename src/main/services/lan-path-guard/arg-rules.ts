import type { IpcChannel } from "@shared/ipc";

type LanPathKind = "read" | "write" | "delete";

export interface LanPathArgRule {
  kind: LanPathKind;
  /** May be missing or blank. A blank output folder asks for a temporary one on the host. */
  optional?: boolean;
}

const READ: LanPathArgRule = { kind: "read" };
const OPTIONAL_READ: LanPathArgRule = { kind: "read", optional: true };
const OUTPUT_FOLDER: LanPathArgRule = { kind: "write", optional: true };

/**
 * Where the argument of a forwarded channel holds paths: members joined by ".", with "[]" after a list.
 * A new forwarded channel that carries a path needs a line here.
 */
export const LAN_PATH_ARG_RULES: Partial<Record<IpcChannel, Record<string, LanPathArgRule>>> = {
  "import:scan-folder": { folder: READ },
  "import:stage-files": { "filePaths[]": READ },
  "import:cleanup-stage": { dir: { kind: "delete" } },
  "import:run": { folder: READ },
  "dedupe:run": { folder: READ },
  "dedupe:export": { outputDir: OUTPUT_FOLDER },
  "dedupe:export-details": { outputDir: OUTPUT_FOLDER },
  "dedupe:thumb": { path: READ },
  "dedupe:thumb-batch": { "paths[]": READ },
  "images:export": { outputDir: OUTPUT_FOLDER },
  "convert:start-session": { folder: READ },
  "convert:update-session": { "items[].srcPath": OPTIONAL_READ, "items[].proxyPath": OPTIONAL_READ },
  "convert:export": { outputDir: OUTPUT_FOLDER },
  "convert:template-upload": { sourcePath: OPTIONAL_READ, stageDir: OPTIONAL_READ },
};
