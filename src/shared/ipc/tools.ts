import type {
  CompressParams,
  CompressSummary,
  RemoveBgCapability,
  RemoveBgParams,
  RemoveBgSummary,
  RemoveBgTune,
  ScanFolderResult,
  SuperResParams,
  SuperResScale,
  SuperResSummary,
} from "@shared/types";
import type { DownloadedModel, ImageCheck, Nothing } from "./results";

export interface ToolChannels {
  "compress:run": { args: [CompressParams]; result: { taskId: string } };
  "compress:last-summary": { args: []; result: CompressSummary | null };
  /** Shows the output file of that name in the file manager. */
  "compress:reveal-item": { args: [{ name: string }]; result: Nothing };

  "removebg:run": { args: [RemoveBgParams]; result: { taskId: string } };
  "removebg:last-summary": { args: []; result: RemoveBgSummary | null };
  "removebg:capability": { args: []; result: RemoveBgCapability };
  "removebg:validate-path": { args: [{ path: string }]; result: ImageCheck };
  "removebg:scan-folder": { args: [{ folder: string }]; result: ScanFolderResult };
  "removebg:pick-model-file": { args: []; result: string | null };
  "removebg:download-model": { args: [{ modelId?: string }]; result: DownloadedModel };
  /** Cuts out boards' images on the spot. A proxy keeps its size, so the board's transform stays valid. */
  "removebg:cutout": {
    args: [{ items: { path: string; name: string; proxyWidth: number; proxyHeight: number }[] }];
    result: {
      name: string;
      ok: boolean;
      srcPath?: string;
      proxyPath?: string;
      proxyWidth?: number;
      proxyHeight?: number;
      error?: string;
    }[];
  };
  /** A data URI made from the cached mask, without running the model again. */
  "removebg:retune-preview": {
    args: [{ srcPath: string; maskIndex: number; tune: RemoveBgTune; maxEdge?: number }];
    result: string;
  };
  /** Answers the name actually written: the extension follows the format. */
  "removebg:retune-save": {
    args: [{ srcPath: string; maskIndex: number; tune: RemoveBgTune; outputName: string }];
    result: { outputName: string };
  };
  /** Shows the output file of that name in the file manager. */
  "removebg:reveal-item": { args: [{ name: string }]; result: Nothing };

  "superres:pick-model-file": { args: []; result: string | null };
  "superres:download-model": { args: [{ modelId?: string }]; result: DownloadedModel };
  "superres:run": { args: [SuperResParams]; result: { taskId: string } };
  "superres:last-summary": { args: []; result: SuperResSummary | null };
  "superres:validate-path": { args: [{ path: string }]; result: ImageCheck };
  "superres:scan-folder": { args: [{ folder: string }]; result: ScanFolderResult };
  "superres:supported-scales": { args: []; result: SuperResScale[] };
}
