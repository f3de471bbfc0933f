// The catalogue of everything that passes between the pages and the main process. A channel is named
// "area:action"; its argument and its result travel as JSON.

import type { AppChannels } from "./app";
import type { ArchiveChannels } from "./archive";
import type { ConvertChannels } from "./convert";
import type { DedupeChannels } from "./dedupe";
import type { EmbeddingChannels } from "./embedding";
import type { IpcEventMap } from "./events";
import type { GalleryChannels } from "./gallery";
import type { ImportChannels } from "./import";
import type { InfringementChannels } from "./infringement";
import type { LabelChannels } from "./labels";
import type { LanChannels } from "./lan";
import type { ToolChannels } from "./tools";
import type { WorkflowChannels } from "./workflow";

export type { OnboardingIntent } from "./app";
export type { DownloadProgress, IpcEventMap } from "./events";
export type { ImageSearchQuery } from "./gallery";
export type { LabelCountsQuery } from "./labels";
export type { DownloadedModel, DownloadKind, ImageCheck, IpcError, IpcResult } from "./results";

/** A request takes at most one argument: the LAN host hands only the first to its handlers. */
export interface IpcChannelMap
  extends AppChannels,
    ArchiveChannels,
    ConvertChannels,
    DedupeChannels,
    EmbeddingChannels,
    GalleryChannels,
    ImportChannels,
    InfringementChannels,
    LabelChannels,
    LanChannels,
    ToolChannels,
    WorkflowChannels {}

export type IpcChannel = keyof IpcChannelMap;
export type IpcArgs<C extends IpcChannel> = IpcChannelMap[C]["args"];
export type IpcData<C extends IpcChannel> = IpcChannelMap[C]["result"];

export type IpcEventChannel = keyof IpcEventMap;
