// The local risk library, against which the infringement check compares designs.

import type { DatabaseTime } from "./common";

/** In order of authority: a lower one never overwrites the main fields of an entry. */
export type RiskSource =
  /** The marketplace's own violation records, from an older import. */
  | "temu"
  | "manual"
  /** Reserved for hits of the cloud moderation. */
  | "cloud"
  /** An outside checking tool. */
  | "thirdparty";

export type RiskCategory =
  | "trademark"
  | "watermark"
  | "character"
  | "patent"
  | "photo"
  | "text"
  | "font"
  | "pattern"
  | "taboo"
  | "other";

/** The severity that the cloud moderation reports, worst first. */
export type RiskLevel = "high" | "medium" | "low" | "none";

/** A hit on a "suspect" entry is at most "medium"; a "normal" entry is never matched against. */
export type RiskVerdict = "violation" | "suspect" | "normal";

/** A "text" entry has only keywords; a "negative" one is a sample that corrects another entry. */
export type RiskKind = "image" | "text" | "negative";

/** What an entry's hits and reviews suggest doing with it. Nothing is changed automatically. */
export type RiskHealthSuggestion = "disable" | "trusted" | "demote" | null;

/** The strictness of local matching: "strict" reports more suspects, "loose" only surer ones. */
export type RiskPreset = "strict" | "standard" | "loose";

export interface RiskEntry {
  id: number;
  source: RiskSource;
  verdict: RiskVerdict;
  kind: RiskKind;
  category: RiskCategory;
  title: string;
  /** Why the entry is a risk. */
  description: string | null;
  /** The marketplace to which it refers. */
  platform: string | null;
  /** The copy in the risk image folder. */
  imagePath: string | null;
  /** Where the image lay before it was copied. */
  originalPath: string | null;
  sha256: string | null;
  phash: string | null;
  /** An outside tool's infringement index, 0 to 100. */
  score: number | null;
  /** Matched against file names. */
  keywords: string[];
  /** A reference in an outside system, such as a violation number. */
  externalRef: string | null;
  productId: string | null;
  hasEmbedding: boolean;
  /** Every source's verdict on the image; the main fields show the most authoritative one. */
  mergedRecords: RiskMergedSnapshot[];
  enabled: boolean;
  /** A demoted "violation" is matched as if it were "suspect". */
  demoted: boolean;
  /** For a negative sample: the `externalRef` of the entry it corrects, or a prefix of that entry's hash. */
  negativeOf: string | null;
  hitCount: number;
  /** Reviews that confirmed a hit on this entry. */
  confirmedRisk: number;
  /** Reviews that judged a hit on it safe. */
  falsePositive: number;
  /** The share of false positives among the reviews; null without any. */
  falsePositiveRate: number | null;
  healthSuggestion: RiskHealthSuggestion;
  /** The import batch that created it; null when it was entered by hand. */
  batchId: string | null;
  createdAt: DatabaseTime;
}

/** One source's verdict on a risk image. */
export interface RiskMergedSnapshot {
  source: RiskSource;
  verdict: RiskVerdict;
  score: number | null;
  title: string | null;
  description: string | null;
  externalRef: string | null;
  productId: string | null;
  /** When the source judged: in its own form, or as ISO time for a manual entry. */
  at: string | null;
  /** The source's original record, kept so that better cleaning rules can be replayed. */
  raw?: unknown;
  /** Lets a roll-back of the import batch remove the snapshot. */
  batchId?: string | null;
  /** It turned an entry on that the seller had switched off. */
  switchedOn?: boolean;
}

export interface RiskListQuery {
  source?: RiskSource;
  category?: RiskCategory;
  kind?: RiskKind;
  enabled?: boolean;
  /** A substring of the title, the keywords, `externalRef` or `productId`. */
  search?: string;
  limit: number;
  offset: number;
}

/** An image entry entered by hand. */
export interface RiskManualCreate {
  imagePath: string;
  category: RiskCategory;
  /** Blank means the file name without its extension. */
  title: string;
  description?: string | null;
  platform?: string | null;
  keywords?: string[];
  externalRef?: string | null;
  productId?: string | null;
}

/** A text entry entered by hand. */
export interface RiskTextCreate {
  /** Unique among the manual entries. */
  title: string;
  category: RiskCategory;
  /** At least one that is not blank. */
  keywords: string[];
  description?: string | null;
  platform?: string | null;
  externalRef?: string | null;
}
