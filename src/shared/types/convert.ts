// The convert board, on which each source image is cropped to a target size on a board of its own.

import type { DeliverRatio } from "./archive";
import type { BleedSpec } from "./bleed";
import type { FileFailure, IsoTime, OutputFormat, PixelSize } from "./common";
import type { SuperResMode, SuperResScale } from "./superres";

export interface ConvertStartParams {
  folder: string;
  /** The pair whose size preset gives the target: both or neither. */
  storeId: number | null;
  categoryId: number | null;
  /** Required without a pair. It wins over the pair's preset and has no bleed. */
  customTarget?: PixelSize;
}

/** Lives in the main process's memory until the page ends it or leaves it idle for too long. */
export interface ConvertSession {
  id: string;
  folder: string;
  storeId: number | null;
  /** For output names; "" without a store. */
  storeName?: string;
  categoryId: number | null;
  /** For output names; "" without a category. */
  categoryName?: string;
  /** The finished size, which is the size of every board's crop frame. */
  target: PixelSize;
  /** The preset's bleed as it was at the start. */
  bleed: BleedSpec;
  /** Paths of the proxies made or reused for this session. */
  proxyUsed: string[];
  items: BoardItem[];
  /** Source images that could not be loaded. */
  skipped: { filename: string; reason: string; isTooLarge?: boolean }[];
  createdAt: IsoTime;
}

/** One board: a source image and how it lies in the crop frame. */
export interface BoardItem {
  id: string;
  srcPath: string;
  proxyPath: string;
  /** The source's file name. */
  name: string;
  /** Not rounded, so that both have exactly the proportions of the source. */
  proxyWidth: number;
  proxyHeight: number;
  /** From the frame's centre to the image's, in target pixels, positive to the right and downward. */
  offsetX: number;
  offsetY: number;
  /** From proxy pixels to target pixels. */
  scaleX: number;
  scaleY: number;
  /** The scale that the toolbar shows as 100 %; absent means the current one. */
  baseScaleX?: number;
  baseScaleY?: number;
  /** In degrees, clockwise. */
  rotation: number;
  /** "#rgb" or "#rrggbb"; absent means white for JPEG and transparent for PNG. Also fills a "color" bleed. */
  bgColor?: string;
  /** Flips apply before the rotation. */
  flipX: boolean;
  flipY: boolean;
  /** Absent means "square". */
  clipShape?: BoardClipShape;
}

/** The shape cut out of the frame. Circle, rounded rectangle and octagon apply to square targets only. */
export type BoardClipShape =
  /** The whole frame. */
  | { kind: "square" }
  | { kind: "circle" }
  /** `radius` is a percentage of the side, 0 to 50. */
  | { kind: "roundedRect"; radius: number }
  /** `cutDepth` is the share of the side cut off at each corner, 0 to 0.5. */
  | { kind: "octagon"; cutDepth: number; rotation: 0 | 45 }
  /** The mask of a `ClipTemplate`. */
  | { kind: "custom"; templateId: number };

/** A layout operation on all selected boards. One rotation step is 45°. */
export type BoardOp =
  "cover" | "contain" | "stretch" | "rotate-cw" | "rotate-ccw" | "flip-h" | "flip-v" | "center" | "reset";

/** The size preset of a store × category pair; the fields mean what they do in `CategoryWithCount`. */
export interface ConvertSizePreset extends PixelSize {
  bleed: BleedSpec;
  deliverRatio?: DeliverRatio | null;
  deliverFormat?: OutputFormat | null;
}

export interface ConvertExportParams {
  sessionId: string;
  itemIds: string[];
  /** A partner machine sends "": the host then exports into a temporary folder and lists the files. */
  outputDir: string;
  format: OutputFormat;
  /** 1 to 100, default 85. */
  jpgQuality?: number;
  /** Knows "{name}", "{store}", "{category}" and "{n}"; default "{name}". */
  filenameTemplate?: string;
  superRes?: ConvertSuperResOptions;
  compress?: ConvertCompressOptions;
  /** Absent means the session's. Bleed cannot be combined with a clip shape. */
  bleed?: BleedSpec;
}

/** Enlarges each exported file after cropping. */
export interface ConvertSuperResOptions {
  scale: SuperResScale;
  mode: SuperResMode;
}

/** The last step: compresses the exported files above the threshold, keeping their format. */
export interface ConvertCompressOptions {
  thresholdBytes: number;
}

export interface ConvertExportTaskResult {
  /** Boards that were written. */
  exported: number;
  outputDir: string;
  /** The written files, in board order. */
  paths: string[];
  /** Each pair is present only when its pass was asked for. A file that failed a pass stays as it was. */
  superResSucceeded?: number;
  superResFailed?: number;
  compressSucceeded?: number;
  compressFailed?: number;
  /** The first file that failed a pass, and why. */
  passError?: string;
  /** The delivery size before any enlarging; null for an export without bleed. */
  deliver: PixelSize | null;
  /** Boards that were not written. */
  failed: FileFailure[];
}
