import type { DatabaseTime } from "./common";

/** A free label. Labels are global and flat, and take no part in item codes or folders. */
export interface Label {
  id: number;
  name: string;
  /** A CSS colour. */
  color: string | null;
  /** Whether the AI labeller considers this label. */
  aiEnabled: boolean;
  /** The description with which the labeller compares images while the label has no manual example. */
  textPrompt: string | null;
  createdAt: DatabaseTime;
}

export interface LabelWithCount extends Label {
  imageCount: number;
  manualImageCount: number;
  aiImageCount: number;
}

/** An image labelled by hand also serves as an example from which the AI labeller learns. */
export type LabelSource = "manual" | "ai";

/** One label on one image. */
export interface ImageLabel {
  labelId: number;
  name: string;
  color: string | null;
  source: LabelSource;
  /** The labeller's score; a manual link usually has none. */
  confidence: number | null;
}

/** A label that the AI labeller proposes for one image. */
export interface LabelSuggestion {
  labelId: number;
  name: string;
  color: string | null;
  /** Similarity to the label's examples or description, rounded to three decimals. */
  confidence: number;
}

export interface AiRunRequest {
  /** Absent or empty: every image whose vector is ready. */
  ids?: number[];
  /** Absent or empty: every AI-enabled label. */
  labelIds?: number[];
  /** For this run only, in place of the saved one. */
  threshold?: number;
}

export interface AiRunSummary {
  /** Includes the skipped images. */
  scanned: number;
  /** Links written, not images. */
  applied: number;
  skippedNoVector: number;
}

/** One entry of the image list's label facet. */
export interface LabelCount {
  labelId: number;
  /** Rows of the list that carry the label, under all its conditions but those on labels. */
  count: number;
}
