// Reports for programs: the tool that made a package repairs it from them.

import { join } from "node:path";
import { writeFileAtomically } from "@main/lib/files";
import { fsGuardService } from "@main/services/fs-guard";
import { AppError } from "@shared/errors";
import type { RiskPackagePreview } from "@shared/types";
import * as riskStore from "../risk-store";

/**
 * The records are those of the preview, which are an excerpt in a long package; the summary covers
 * the whole.
 */
export function writeValidationReport(outputDir: string, preview: RiskPackagePreview) {
  const { packagePath, manifest, canImport, summary, issues } = preview;
  // Picked one by one, so that the absolute `imagePath` stays out and `imageRelative` appears as
  // `image`, the name the record file uses.
  const records = preview.records.map((record) => {
    const {
      line,
      kind,
      verdict,
      category,
      title,
      imageRelative: image,
      externalRef,
      status,
      errors,
      warnings,
    } = record;
    return { line, kind, verdict, category, title, image, externalRef, status, errors, warnings };
  });
  const content = { packagePath, manifest, canImport, summary, issues, records };
  return writeReport(outputDir, "validation-report.json", "gravomi-risk-package-validation", content);
}

export function writeBatchReport(outputDir: string, batchId: string) {
  const summary = riskStore.getImportBatchSummary(batchId);
  // Thrown before the output folder is touched, so an unknown batch leaves no file.
  if (!summary) throw new AppError("E_DB_NOT_FOUND", "导入批次不存在或缺少汇总");
  const filename = `风险导入批次_${batchId.slice(0, 8)}.json`;
  return writeReport(outputDir, filename, "gravomi-risk-import-batch", { batchId, summary });
}

/**
 * The folder is checked before anything is written. The file name carries no time, so a second
 * report on the same package or batch goes to the same path.
 */
async function writeReport(outputDir: string, filename: string, reportType: string, content: object) {
  await fsGuardService.ensureOutputWritable(outputDir);
  const filePath = join(outputDir, filename);
  // `content` is spread last and would replace a header field of the same name; keep its keys
  // distinct from these three.
  const report = { reportType, reportVersion: "1.0", generatedAt: new Date().toISOString(), ...content };
  await writeFileAtomically(filePath, JSON.stringify(report, null, 2));
  return { filePath };
}
