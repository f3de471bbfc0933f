import type {
  AiRunRequest,
  Label,
  LabelCount,
  LabelSource,
  LabelSuggestion,
  LabelWithCount,
  ListImagesQuery,
} from "@shared/types";
import type { Nothing } from "./results";

export interface LabelChannels {
  /** With a scope, only the images under it are counted. */
  "labels:list": {
    args: [scope?: { storeId?: number; categoryId?: number; groupId?: number }];
    result: LabelWithCount[];
  };
  "labels:create": {
    args: [{ name: string; color?: string | null; textPrompt?: string | null }];
    result: Label;
  };
  "labels:update": {
    args: [
      { id: number; name?: string; color?: string | null; aiEnabled?: boolean; textPrompt?: string | null },
    ];
    result: Label;
  };
  "labels:delete": { args: [{ id: number }]; result: Nothing };
  /** Moves the images of `fromId` to `toId`, then deletes `fromId`. */
  "labels:merge": { args: [{ fromId: number; toId: number }]; result: Label };
  /** With the source "manual" the images become examples for the AI labeller. */
  "labels:set-images": {
    args: [{ ids: number[]; labelIds: number[]; source?: LabelSource; confidence?: number | null }];
    result: number;
  };
  /** Answers the count removed. With "negative" feedback the AI labeller will not repeat the label. */
  "labels:remove-images": {
    args: [{ ids: number[]; labelIds: number[]; feedback?: "negative" }];
    result: number;
  };
  "labels:ai-suggest": { args: [{ imageId: number; limit?: number }]; result: LabelSuggestion[] };
  /** Starts a task that ends with an `AiRunSummary`. */
  "labels:ai-run": { args: [AiRunRequest]; result: { taskId: string } };
  /** Takes every AI-given label off its image and answers the count removed. */
  "labels:ai-clear": { args: []; result: number };
  /** Counts under the current filters, not narrowed by the label selection itself. */
  "labels:counts": { args: [LabelCountsQuery]; result: LabelCount[] };
  "labels:get-settings": { args: []; result: { threshold: number } };
  "labels:set-settings": { args: [{ threshold?: number }]; result: { threshold: number } };
}

export type LabelCountsQuery = Pick<
  ListImagesQuery,
  | "storeId"
  | "categoryId"
  | "groupId"
  | "search"
  | "importedFrom"
  | "importedTo"
  | "unavailable"
  | "facetScope"
>;
