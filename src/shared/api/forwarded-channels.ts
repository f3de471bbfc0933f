import type { IpcArgs, IpcChannel } from "@shared/ipc";

export interface LanPathArgRule {
  kind: "read" | "write" | "delete";
  /** May be missing or blank. A blank output folder asks for a temporary one on the host. */
  optional?: boolean;
}

/** By the place in the argument: members joined by ".", with "[]" after a list. */
export type LanPathArgRules = Record<string, LanPathArgRule>;

/** A path without a rule would open the host's disk to its partners, so it does not compile. */
type ForwardedChannels = { [C in IpcChannel]?: RulesFor<MemberPlace<IpcArgs<C>[0]>> };
type RulesFor<Place extends string> = { [P in PathPlace<Place>]: LanPathArgRule } & {
  [P in Place]?: LanPathArgRule;
};

/** Those of the places whose names say that a path lies there. */
type PathPlace<Place> = Place extends `${string}${PathWord | Capitalize<PathWord>}${"" | "[]"}`
  ? Place
  : never;
type PathWord = "path" | "paths" | "folder" | "dir";

/** Where the members of a record hold text. */
type MemberPlace<Holder> = Holder extends object
  ? { [Name in keyof Holder & string]-?: `${Name}${TextPlace<Holder[Name]>}` }[keyof Holder & string]
  : never;
type TextPlace<Value> = Value extends string
  ? ""
  : Value extends readonly (infer Element)[]
    ? `[]${TextPlace<Element>}`
    : `.${MemberPlace<Value>}`;

const NO_PATHS = {};
const READ = { kind: "read" } as const;
const OPTIONAL_READ = { kind: "read", optional: true } as const;
const OUTPUT_FOLDER = { kind: "write", optional: true } as const;

/** Reads that a partner has answered from the host's data. */
const READS = {
  "stores:list": NO_PATHS,
  "categories:list": NO_PATHS,
  "groups:list": NO_PATHS,
  "images:list": NO_PATHS,
  "images:list-ids": NO_PATHS,
  "images:detail": NO_PATHS,
  "images:thumb-path": NO_PATHS,
} satisfies ForwardedChannels;

/** Work that the host does for a partner, so that two machines never write one library at once. */
const WRITES = {
  "import:scan-folder": { folder: READ },
  "import:stage-files": { "filePaths[]": READ },
  "import:cleanup-stage": { dir: { kind: "delete" } },
  "import:upload-begin": NO_PATHS,
  "import:run": { folder: READ },
  "dedupe:run": { folder: READ },
  "dedupe:result": NO_PATHS,
  "dedupe:result-v2": NO_PATHS,
  "dedupe:clear-result": NO_PATHS,
  "dedupe:export": { outputDir: OUTPUT_FOLDER },
  "dedupe:export-details": { outputDir: OUTPUT_FOLDER },
  "dedupe:thumb": { path: READ },
  "dedupe:thumb-batch": { "paths[]": READ },
  "images:export": { outputDir: OUTPUT_FOLDER },
  "placements:precheck": NO_PATHS,
  "placements:reuse": NO_PATHS,
  "convert:start-session": { folder: READ },
  "convert:update-session": { "items[].srcPath": OPTIONAL_READ, "items[].proxyPath": OPTIONAL_READ },
  "convert:cleanup": NO_PATHS,
  "convert:export": { outputDir: OUTPUT_FOLDER },
  "convert:template-upload": { sourcePath: OPTIONAL_READ, stageDir: OPTIONAL_READ },
  "convert:template-delete": NO_PATHS,
  "tasks:list": NO_PATHS,
  "tasks:history": NO_PATHS,
  "tasks:startup-interrupted": NO_PATHS,
  "tasks:cancel": NO_PATHS,
} satisfies ForwardedChannels;

export type ForwardedChannel = keyof typeof READS | keyof typeof WRITES;

export const LAN_PATH_ARG_RULES: { [C in IpcChannel]?: LanPathArgRules } = { ...READS, ...WRITES };

const LAN_REMOTE_READONLY_CHANNELS = Object.keys(READS) as ForwardedChannel[];
const LAN_REMOTE_WRITE_CHANNELS = Object.keys(WRITES) as ForwardedChannel[];

/** A partner's pages send exactly these through "remote:invoke", and its main process admits no other. */
export const LAN_REMOTE_FORWARD_CHANNELS: readonly IpcChannel[] = [
  ...LAN_REMOTE_READONLY_CHANNELS,
  ...LAN_REMOTE_WRITE_CHANNELS,
];
