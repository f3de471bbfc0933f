import { forEachInSlices, TimeSlice } from "@main/lib/time-slice";
import { runWorkerPool, type Task, type TaskContext } from "@main/services/task";
import { AppError, errorMessage } from "@shared/errors";
import type { RiskPackageImportRequest, RiskPackageImportSummary } from "@shared/types";
import { requireRiskLibraryRoot } from "../library/risk-images";
import * as riskStore from "../risk-store";
import { ImportBatch, type Outcome } from "./import-batch";
import { isError, issueText } from "./issues";
import { allIssues, type ParsedRiskPackage, parseRiskPackage } from "./parse";
import type { ParsedRiskRecord } from "./record";

type Imported = Outcome & { record: ParsedRiskRecord };

const WORKERS = 2;

let runningBatchId: string | null = null;

export function isBeingImported(batchId: string): boolean {
  return batchId === runningBatchId;
}

export class RiskPackageImportTask implements Task<RiskPackageImportSummary> {
  readonly type = "risk-import";

  constructor(private readonly request: RiskPackageImportRequest) {}

  async run(ctx: TaskContext): Promise<RiskPackageImportSummary> {
    const { packagePath } = this.request;
    const batch = new ImportBatch(requireRiskLibraryRoot());
    const { manifest, records, issues } = await readFlawless(packagePath);

    const scannedAt = new Date().toISOString();
    const total = records.length;
    const outcomes: Imported[] = [];
    const warnings = issues.map(issueText);
    const recordBatch = (...notes: string[]) => {
      const summary = {
        batchId: batch.id,
        packagePath,
        total,
        ...countOutcomes(outcomes),
        warnings: [...warnings, ...notes],
        scannedAt,
      };
      riskStore.createImportBatch({ ...summary, source: manifest.source, summary });
      return summary;
    };

    // What has been written stays, also when the process is killed, and only a listed batch can be rolled back.
    ctx.throwIfCancelled();
    recordBatch("导入未完成");
    runningBatchId = batch.id;
    try {
      await importAll(batch, records, outcomes, ctx);
      warnings.push(...(await linkNegativeSamples(batch, outcomes)));
    } catch (error) {
      recordBatch(`导入未完成：只处理了 ${outcomes.length} / ${total} 条记录`);
      throw error;
    } finally {
      runningBatchId = null;
    }
    const summary = recordBatch();
    ctx.progress(total, total, "风险数据包导入完成");
    return summary;
  }
}

/** The package may have changed since its preview. One bad record refuses all of it. */
async function readFlawless(packagePath: string): Promise<ParsedRiskPackage> {
  const parsed = await parseRiskPackage(packagePath);
  const error = allIssues(parsed).find(isError);
  if (error) throw new AppError("E_PARAM", `风险数据包校验未通过：${error.code} ${error.message}`);
  if (parsed.records.length === 0) throw new AppError("E_NO_TARGET", "风险数据包里没有可导入的记录");
  return parsed;
}

/** Adds to `outcomes` as it goes, so that they outlast a cancellation, and ends with them in record order. */
async function importAll(
  batch: ImportBatch,
  records: ParsedRiskRecord[],
  outcomes: Imported[],
  ctx: TaskContext,
): Promise<void> {
  // Records without a picture never wait for the disk, and would follow each other without a pause.
  const slice = new TimeSlice();
  await runWorkerPool(WORKERS, records, async (record, index) => {
    await slice.yieldIfSpent();
    ctx.throwIfCancelled();
    const outcome = await batch
      .importRecord(record)
      .catch((error): Outcome => ({ status: "skipped", reason: errorMessage(error) || "未知原因" }));
    if (!ctx.isCancelled())
      ctx.progress(index + 1, records.length, `导入风险数据包 ${index + 1}/${records.length}`);
    outcomes.push({ ...outcome, record });
    ctx.completed(outcomes.length, records.length);
  });
  outcomes.sort((a, b) => a.record.line - b.record.line);
}

/** Answers a warning for each sample whose target is unknown. */
async function linkNegativeSamples(batch: ImportBatch, outcomes: Imported[]): Promise<string[]> {
  const warnings: string[] = [];
  await forEachInSlices(outcomes, (outcome) => {
    const { negativeOf, line } = outcome.record;
    if (outcome.status !== "negative" || !negativeOf || batch.linkNegativeSample(outcome.entryId, negativeOf))
      return;
    warnings.push(`W_NEGATIVE_OF_UNKNOWN: 第 ${line} 行 negative_of 找不到目标，只按「确认安全」导入`);
  });
  return warnings;
}

function countOutcomes(outcomes: Imported[]) {
  const count = (status: Outcome["status"]) => outcomes.filter((outcome) => outcome.status === status).length;
  return {
    imported: count("imported"),
    merged: count("merged"),
    duplicated: count("duplicated"),
    negative: count("negative"),
    // A package with a missing picture does not pass its check.
    imagePending: 0,
    embeddingPending: outcomes.filter((outcome) => outcome.status === "imported" && outcome.embeddingPending)
      .length,
    skipped: outcomes
      .filter((outcome) => outcome.status === "skipped")
      .map(({ record, reason }) => ({ line: record.line, title: record.title, reason })),
  };
}
