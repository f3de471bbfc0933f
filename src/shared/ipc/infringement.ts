/*
 * Pairs channel names with the argument tuple a caller sends and the data it gets back, for
 * infringement checks and for the risk library they are paired with here. It is types only and
 * leaves nothing at run time. A check and a package import answer with a task id instead of an
 * outcome; the outcome has its own "last" channel, typed to allow null. Reviews and their undoing
 * are keyed by content hash or by group, while import batches are reported and rolled back by
 * batch id.
 */
import type {
  InfringementBadgeInfo,
  InfringementCloudStatus,
  InfringementCostPreview,
  InfringementCostPreviewParams,
  InfringementDetectionBatch,
  InfringementExportImagesParams,
  InfringementExportResultsParams,
  InfringementGroupReviewRequest,
  InfringementGroupUndoRequest,
  InfringementHistoryItem,
  InfringementParams,
  InfringementReviewEvent,
  InfringementReviewRequest,
  InfringementReviewResult,
  InfringementSummary,
  Page,
  RiskEntry,
  RiskImportBatch,
  RiskListQuery,
  RiskManualCreate,
  RiskPackageExportResult,
  RiskPackageImportRequest,
  RiskPackageImportSummary,
  RiskPackagePreview,
  RiskTextCreate,
} from "@shared/types";
import type { Nothing } from "./results";

/**
 * `result` is the data of a successful reply; a failure comes in the `IpcResult` envelope and so
 * has no place in these types. `args` is a tuple even for a single parameter, and `[]` means that
 * the call takes none. Renaming a key changes the channel's type on both sides.
 */
export interface InfringementChannels {
  "infringement:run": { args: [InfringementParams]; result: { taskId: string } };
  "infringement:last-summary": { args: []; result: InfringementSummary | null };
  "infringement:history": { args: [{ limit?: number }]; result: InfringementHistoryItem[] };
  "infringement:batches": { args: [{ limit?: number }]; result: InfringementDetectionBatch[] };
  "infringement:batch": { args: [{ batchId: string }]; result: InfringementSummary | null };
  /** The review "unreviewed" undoes the latest one. */
  "infringement:review": { args: [InfringementReviewRequest]; result: InfringementReviewResult };
  "infringement:review-group": { args: [InfringementGroupReviewRequest]; result: InfringementReviewResult };
  /** Also rolls back the review's deposits, negative samples and statistics. */
  "infringement:undo-review": { args: [{ sha256: string }]; result: { undone: boolean } };
  "infringement:undo-group-review": { args: [InfringementGroupUndoRequest]; result: { undone: number } };
  "infringement:review-events": {
    /**
     * The hash stands for the bytes, so copies of one image under different paths ask for the same
     * events.
     */
    args: [{ sha256: string; limit?: number }];
    result: InfringementReviewEvent[];
  };
  /** Conclusions by content hash. */
  "infringement:badges": { args: [{ shas: string[] }]; result: Record<string, InfringementBadgeInfo> };
  "infringement:export-results": {
    args: [InfringementExportResultsParams];
    /**
     * There is no count of failures, unlike the image export below: one file is written, with
     * `rows` telling how much went into it.
     */
    result: { filePath: string; rows: number };
  };
  /** `outputDir` is the folder actually written; `failed` counts the images that could not be copied. */
  "infringement:export-images": {
    args: [InfringementExportImagesParams];
    /**
     * A partly failed copy is still an `ok` reply, so a caller must read `failed` to notice it.
     */
    result: { copied: number; failed: number; outputDir: string };
  };
  "infringement:cloud-status": { args: []; result: InfringementCloudStatus };
  /** The most cloud calls that a check could make; stores nothing. */
  "infringement:cost-preview": { args: [InfringementCostPreviewParams]; result: InfringementCostPreview };

  "risk:list": { args: [RiskListQuery]; result: Page<RiskEntry> };
  "risk:create": { args: [RiskManualCreate]; result: RiskEntry };
  "risk:text-create": { args: [RiskTextCreate]; result: RiskEntry };
  "risk:delete": { args: [{ ids: number[] }]; result: Nothing };
  "risk:update": { args: [{ ids: number[]; enabled?: boolean; demoted?: boolean }]; result: Nothing };
  /** The dry run that must precede an import; stores nothing. */
  "risk:package-preview": { args: [{ packagePath: string }]; result: RiskPackagePreview };
  "risk:package-import": { args: [RiskPackageImportRequest]; result: { taskId: string } };
  "risk:last-package-import": { args: []; result: RiskPackageImportSummary | null };
  "risk:package-export": { args: [{ outputDir: string }]; result: RiskPackageExportResult };
  /** Writes "validation-report.json", from which an outside tool repairs the package. */
  "risk:package-report": {
    /**
     * The caller sends the whole preview back, not an id, so the report needs the result of an
     * earlier "risk:package-preview".
     */
    args: [{ outputDir: string; preview: RiskPackagePreview }];
    result: { filePath: string };
  };
  "risk:batch-report": { args: [{ batchId: string; outputDir: string }]; result: { filePath: string } };
  "risk:batches": { args: [{ limit?: number }]; result: RiskImportBatch[] };
  "risk:rollback-batch": { args: [{ batchId: string }]; result: { removed: number; merged: number } };
}
