// None of these waits for the task lane: the risk library is apart from the archive, and reviews go on during a check.

import { ipcHandle } from "@main/ipc";
import { settingsService } from "@main/services/settings";
import { type Task, taskManager } from "@main/services/task";
import type { InfringementCloudStatus, RiskPackageImportSummary } from "@shared/types";
import { previewCost } from "./detection/cost-preview";
import { lastSummary, summaryOfBatch } from "./detection/summaries";
import { InfringementTask } from "./detection/task";
import { exportImages, exportResults } from "./export/result-export";
import { hasAccessKey } from "./green";
import { createImageEntry, createTextEntry } from "./library/manual-entries";
import { withLocatedEvidence, withLocatedPictures } from "./library/moved-pictures";
import { exportRiskPackage } from "./packages/export";
import { RiskPackageImportTask } from "./packages/import-task";
import { previewRiskPackage } from "./packages/preview";
import { writeBatchReport, writeValidationReport } from "./packages/reports";
import { rollbackImportBatch } from "./packages/rollback";
import { reviewGroup, reviewImages, undoGroupReview, undoLatestEvent } from "./review/service";
import * as riskStore from "./risk-store";

/**
 * Stands in when a history request names no limit. A limit of 0 is kept, since `??` replaces just
 * null and undefined.
 */
const HISTORY_LENGTH = 200;

/**
 * The order of the four calls doesn't matter: no channel name occurs in two of the groups.
 */
export function registerInfringementIpc(): void {
  registerDetection();
  registerReviews();
  registerLibrary();
  registerPackages();
}

/**
 * A check runs as a task: `infringement:run` answers with a task id, and the outcome is read later
 * through `last-summary` or `batch`. Both of these pass through withLocatedEvidence, so that
 * findings still show their pictures after the library folder has moved.
 */
function registerDetection(): void {
  ipcHandle("infringement:cloud-status", cloudStatus);
  ipcHandle("infringement:cost-preview", previewCost);
  ipcHandle("infringement:run", (params) => submit(new InfringementTask(params)));
  ipcHandle("infringement:last-summary", () => withLocatedEvidence(lastSummary()));
  ipcHandle("infringement:history", ({ limit }) => riskStore.listHistory(limit ?? HISTORY_LENGTH));
  ipcHandle("infringement:batches", ({ limit }) => riskStore.listDetectionBatches(limit));
  ipcHandle("infringement:batch", ({ batchId }) => withLocatedEvidence(summaryOfBatch(batchId)));
  ipcHandle("infringement:badges", ({ shas }) => riskStore.badges(shas));
  ipcHandle("infringement:export-results", exportResults);
  ipcHandle("infringement:export-images", exportImages);
}

/**
 * Undoing the review of one picture awaits undoLatestEvent and wraps its answer as `undone`. The
 * other channels hand on what the review service or the store returns.
 */
function registerReviews(): void {
  ipcHandle("infringement:review", reviewImages);
  ipcHandle("infringement:review-group", reviewGroup);
  ipcHandle("infringement:undo-review", async ({ sha256 }) => ({ undone: await undoLatestEvent(sha256) }));
  ipcHandle("infringement:undo-group-review", undoGroupReview);
  ipcHandle("infringement:review-events", ({ sha256, limit }) => riskStore.listReviewEvents(sha256, limit));
}

/**
 * For `risk:list` the page is read first and its pictures are located afterwards, so a request
 * deals with no more entries than its limit allows.
 */
function registerLibrary(): void {
  ipcHandle("risk:list", async (query) => withLocatedPictures(await riskStore.list(query)));
  ipcHandle("risk:create", createImageEntry);
  ipcHandle("risk:text-create", createTextEntry);
  ipcHandle("risk:delete", ({ ids }) => riskStore.delete(ids));
  // Either flag may be left out, and a left-out flag keeps its stored value. The comparison is
  // with undefined because false is a real value: `{ ids: [4], enabled: false }` switches entry 4
  // off and leaves `demoted` alone. A plain truth test would make switching off impossible.
  ipcHandle("risk:update", ({ ids, enabled, demoted }) => {
    if (enabled !== undefined) riskStore.setEnabled(ids, enabled);
    if (demoted !== undefined) riskStore.setDemoted(ids, demoted);
  });
}

/**
 * Only the import goes through the task manager; preview, export, reports and roll-back answer
 * from the call itself. The last import is looked up by the name `risk-import`, not by the task id
 * that was handed out.
 */
function registerPackages(): void {
  ipcHandle("risk:package-preview", ({ packagePath }) => previewRiskPackage(packagePath));
  ipcHandle("risk:package-report", ({ outputDir, preview }) => writeValidationReport(outputDir, preview));
  ipcHandle("risk:package-import", (request) => submit(new RiskPackageImportTask(request)));
  ipcHandle("risk:last-package-import", () =>
    taskManager.lastFinishedSummary<RiskPackageImportSummary>("risk-import"),
  );
  ipcHandle("risk:package-export", ({ outputDir }) => exportRiskPackage(outputDir));
  ipcHandle("risk:batches", ({ limit }) => riskStore.listImportBatches(limit));
  ipcHandle("risk:batch-report", ({ outputDir, batchId }) => writeBatchReport(outputDir, batchId));
  ipcHandle("risk:rollback-batch", ({ batchId }) => rollbackImportBatch(batchId));
}

/**
 * Doesn't wait for the task to finish: the answer holds just the id by which the caller can follow
 * it.
 */
function submit(task: Task): { taskId: string } {
  return { taskId: taskManager.submit(task).taskId };
}

/**
 * The fields are picked one by one, and of the access key only its presence is told. Spreading
 * `config` into the answer would send everything it holds to the window.
 */
function cloudStatus(): InfringementCloudStatus {
  const config = settingsService.getAll().infringementCloudConfig;
  const { endpoint, region, services } = config;
  return { configured: hasAccessKey(config), endpoint, region, services };
}
