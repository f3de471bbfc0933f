// The infringement self-check marks and never blocks. It keeps its conclusion (how risky an image is)
// apart from its coverage (what was actually checked).

import type { DatabaseTime, IsoTime } from "./common";
import type { AliyunGreenConfig } from "./provider";
import type { RiskCategory, RiskPreset } from "./risk";

export interface InfringementParams {
  paths: string[];
  /** Compare with the local risk library. At least one of `local` and `cloud` must be on. */
  local: boolean;
  /** Call the cloud moderation, which is paid per call. */
  cloud: boolean;
  /** Ids from `ALIYUN_GREEN.services`; none means those of the settings. */
  cloudServices: string[];
  /** Call the cloud again although results are cached. */
  forceCloud?: boolean;
  /** Default "standard". */
  preset?: RiskPreset;
  /** Take the stored result of every image that was checked before. */
  incremental?: boolean;
}

/** Cached cloud evidence counts as cloud coverage. */
export type InfringementCoverage = "none" | "local_only" | "cloud_only" | "full";

/** The worst level among the findings. Without coverage it is "not_checked", never "none". */
export type InfringementConclusion = "not_checked" | "none" | "medium" | "high";

/** The human review of a result, kept per content hash across checks. */
export type InfringementReview = "unreviewed" | "risk" | "safe";

/** Whether to list an image, spot-check it or not list it, unless it was never checked. */
export type InfringementExportGroup = "ready" | "check" | "reject" | "unchecked";

/** The evidence of a finding, strongest first. */
export type InfringementFindingSource = "sha256" | "phash" | "vector" | "cloud";

export type InfringementFindingRiskLevel = "high" | "medium";

/** A hit on an entry of the risk library, or a label from the cloud, which has no entry. */
export interface InfringementFinding {
  source: InfringementFindingSource;
  riskLevel: InfringementFindingRiskLevel;
  category: RiskCategory;
  entryId: number | null;
  entryTitle: string | null;
  /** The path of the entry's image. */
  entryImage?: string | null;
  entryDesc?: string | null;
  /** The cloud's raw label, or a description of the local hit. */
  label: string;
  /** The service id of a cloud finding. */
  service?: string | null;
  /** Of a cloud finding. */
  description: string | null;
  /** 0 to 100, for a cloud finding; 100 for identical content. */
  confidence: number | null;
  /** 0 to 1, for a local hit. */
  similarity: number | null;
}

/** "keyword": an entry's keyword occurs in the file name. "meta": a low cloud hit or a failed cloud call. */
export type InfringementSignalType = "keyword" | "meta";

/** A weak signal. It never raises the risk level and only sends the image to spot-checking. */
export interface InfringementSignal {
  type: InfringementSignalType;
  label: string;
  category: RiskCategory;
  entryId: number | null;
  entryTitle: string | null;
  entryImage?: string | null;
  /** The entry's description, or the cloud's detail or error message. */
  detail: string | null;
}

interface InfringementVerdict {
  /** The content hash, by which results, reviews and the cache are keyed. */
  sha256: string;
  conclusion: InfringementConclusion;
  coverage: InfringementCoverage;
  review: InfringementReview;
}

export interface InfringementResultItem extends InfringementVerdict {
  path: string;
  filename: string;
  phash: string | null;
  /** The local findings, then those of the cloud. */
  findings: InfringementFinding[];
  signals: InfringementSignal[];
  /** A call was billed in this run. */
  cloudCalled: boolean;
  /** Taken over from an earlier check of the same content, without comparing again. */
  fromCache: boolean;
}

export interface InfringementHistoryItem extends InfringementVerdict {
  path: string;
  findings: InfringementFinding[];
  signals: InfringementSignal[];
  /** In any run. */
  cloudCalled: boolean;
  batchId: string | null;
  /** Of the latest check of this content. */
  createdAt: DatabaseTime;
  reviewedAt: IsoTime | null;
}

/** What the gallery shows on a checked image. */
export interface InfringementBadgeInfo extends InfringementVerdict {
  exportGroup: InfringementExportGroup;
}

interface InfringementRunCounts {
  batchId: string;
  /** The start of the run. */
  scannedAt: IsoTime;
  /** Images asked for; the next four count them by conclusion. */
  total: number;
  high: number;
  medium: number;
  none: number;
  notChecked: number;
  /** Images for which at least one call was billed. */
  cloudCalled: number;
  cacheHits: number;
  coverage: InfringementCoverage;
}

export interface InfringementSummary extends InfringementRunCounts {
  failed: { path: string; filename: string; error: string }[];
  /** Entries of the risk library that could match anything at the start. */
  localEntries: number;
  /** Pictures of the risk library that were compared by their hashes only. Older summaries do not say. */
  entriesWithoutVector?: number;
  cloudServicesCalled: string[];
  /** Cached local results of an older revision are matched again. */
  riskLibraryRevision: number;
  /** In the order of `paths`, without the failed images. */
  items: InfringementResultItem[];
}

export interface InfringementDetectionBatch extends InfringementRunCounts {
  createdAt: DatabaseTime;
}

/** The results that share one reason. No image is in two groups. */
export interface InfringementGroup {
  key: string;
  /** Grouped by a risk entry, by a cloud service and label, or by a weak signal. */
  kind: "entry" | "cloud" | "signal";
  title: string;
  reason: string;
  category: RiskCategory;
  entryId: number | null;
  entryImage: string | null;
  /** Images in the group; the next two count them by conclusion. */
  count: number;
  high: number;
  medium: number;
  sampleSha256: string;
  shas: string[];
}

export interface InfringementCloudStatus extends Pick<AliyunGreenConfig, "endpoint" | "region" | "services"> {
  /** Both halves of the access key are set. */
  configured: boolean;
}

export type InfringementCostPreviewParams = Pick<InfringementParams, "paths" | "cloud" | "forceCloud">;

/** The billed cloud calls that a check would make at most. */
export interface InfringementCostPreview {
  /** Paths given. */
  total: number;
  uniqueContents: number;
  /** Contents that need no call. */
  cacheHits: number;
  /** Contents to be checked with all services. */
  cloudNew: number;
  /** Cached contents that lack some services, which alone are called. */
  cloudSupplement: number;
  estCalls: number;
  services: string[];
}

export interface InfringementExportResultsParams {
  items: InfringementResultItem[];
  /** "csv" has one line per finding, "json" everything. */
  format: "csv" | "json";
  outputDir: string;
  /** The summary's time, which names the file. */
  scannedAt: IsoTime;
}

export interface InfringementExportImagesParams {
  items: { path: string; filename: string; sha256: string; group: InfringementExportGroup }[];
  outputDir: string;
  /** Makes one sub-folder per export group. */
  organizeByGroup: boolean;
  /** The summary's time, which names the folder. */
  scannedAt: IsoTime;
}
