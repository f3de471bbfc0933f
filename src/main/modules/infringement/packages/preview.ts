/*
 * Shows what importing a package would lead to, without storing anything. The package is parsed,
 * each record is compared with the library and given a status, and the totals are counted over all
 * records. After that the lists are cut to a size that can be sent, so the summary may count more
 * than the lists show.
 */
import { forEachInSlices } from "@main/lib/time-slice";
import type { RiskPackagePreview, RiskPackageRecordPreview } from "@shared/types";
import { findCounterpart } from "./identity";
import { hasError, isError, issueText, MAX_REPORTED } from "./issues";
import { allIssues, parseRiskPackage } from "./parse";
import type { ParsedRiskRecord } from "./record";
import { switchesOn } from "./switches";

/** What an import would do with each record, as the library is now. Nothing is stored. */
export async function previewRiskPackage(packagePath: string): Promise<RiskPackagePreview> {
  const parsed = await parseRiskPackage(packagePath);
  const issues = allIssues(parsed);
  const records: RiskPackageRecordPreview[] = [];
  await forEachInSlices(parsed.records, (record) => records.push(previewRecord(record)));

  const warnings = issues.filter((issue) => !isError(issue));
  const count = (status: RiskPackageRecordPreview["status"]) =>
    records.filter((record) => record.status === status).length;
  const summary = {
    records: records.length,
    importable: records.length - count("blocked"),
    blocked: count("blocked"),
    warnings: warnings.length,
    new: count("new"),
    existing: count("existing"),
    merged: count("merged"),
    images: records.filter(({ imagePath }) => imagePath).length,
    missingImages: records.filter(({ imageRelative, imagePath }) => imageRelative && !imagePath).length,
    looseImages: parsed.looseImages.length,
  };
  // One error in the package or in a record's own fields stops the whole import. A conflict with
  // the library does not: of 5 records with one in conflict, 4 remain importable.
  const canImport = summary.importable > 0 && !hasError(issues);
  // Errors are kept in full; warnings beyond the limit are dropped. Filtering the joint list keeps
  // its order.
  const unlisted = new Set(warnings.slice(MAX_REPORTED));
  const listed = issues.filter((issue) => !unlisted.has(issue));
  return {
    packagePath,
    manifest: parsed.manifest,
    summary,
    issues: listed,
    records: excerptOf(records),
    canImport,
  };
}

/** The first records, and the first blocked ones after them. A reply with 100,000 would hold the thread for a second. */
function excerptOf(records: RiskPackageRecordPreview[]): RiskPackageRecordPreview[] {
  // Searched after the cut, so that a blocked record is not listed twice. The reply holds at most
  // twice MAX_REPORTED records.
  const blockedLater = records.slice(MAX_REPORTED).filter(({ status }) => status === "blocked");
  return [...records.slice(0, MAX_REPORTED), ...blockedLater.slice(0, MAX_REPORTED)];
}

function previewRecord(record: ParsedRiskRecord): RiskPackageRecordPreview {
  const { line, kind, verdict, category, title, imageRelative, imagePath, externalRef, issues } = record;
  const errors = issues.filter(isError).map(issueText);
  const warnings = issues.filter((issue) => !isError(issue)).map(issueText);

  // A record with errors is not looked up, because its kind and verdict may be values that do not
  // exist.
  const counterpart = errors.length > 0 ? null : findCounterpart(record);
  const relation = errors.length > 0 ? "blocked" : (counterpart?.relation ?? "new");
  // Not among the package's issues: a conflict blocks its own record and no other.
  if (relation === "conflict")
    errors.push("E_REF_CONFLICT: 库内同 external_ref 记录的 verdict 不同（不静默覆盖）");
  if (counterpart?.relation === "merged" && !counterpart.entry.enabled)
    warnings.push(
      `库内同一张图的条目已停用，导入后${switchesOn(record, counterpart.entry) ? "重新启用" : "仍然停用"}`,
    );
  // Callers know no "conflict": it is shown as blocked, and the error added above gives the
  // reason. Messages added in this method are missing from the package's issues and from the
  // warning total.
  const status = relation === "conflict" ? "blocked" : relation;
  return {
    line,
    kind,
    verdict,
    category,
    title,
    imageRelative,
    imagePath,
    externalRef,
    status,
    errors,
    warnings,
  };
}
