/*
 * Reads the manifest of a package and turns it into a typed value, or into issues that say why it
 * was refused. `parseManifest` gets the raw fields first and gives up at once if there are none.
 * Otherwise the checks of identity, layout and defaults run one after the other and report into
 * one shared list, so that a single pass shows their problems together. The typed manifest is
 * built only when that list holds no error.
 */
import { join } from "node:path";
import { errorMessage } from "@shared/errors";
import { isRecord } from "@shared/is-record";
import type { RiskPackageIssue, RiskPackageManifest } from "@shared/types";
import { isRiskCategory, isRiskSource } from "../library/rules";
import { asWritten, hasError, type Report, reportTo } from "./issues";
import { findInPackage, isSafeRelative, MANIFEST_FILE, readUpTo } from "./paths";

/**
 * Parsed JSON whose values are unknown until a check has looked at them.
 */
type Fields = Record<string, unknown>;

/**
 * The limit applies while reading, before anything is parsed.
 */
const MAX_MANIFEST_MB = 1;

/** Stands in for a manifest that was refused. */
export const emptyManifest: Readonly<RiskPackageManifest> = {
  schema: "gravomi-risk-package",
  schemaVersion: "1.0",
  sourceBatchId: null,
  source: "manual",
  generatedAt: "",
  generatedBy: { name: "unknown" },
  recordFile: "",
  recordFormat: "jsonl",
  imageRoot: "images",
  defaults: null,
  counts: null,
  notes: null,
};

/** Null when it has errors, which are added to `issues`. */
export async function parseManifest(
  root: string,
  issues: RiskPackageIssue[],
): Promise<RiskPackageManifest | null> {
  const report = reportTo(issues);
  const fields = await readFields(root, report);
  if (!fields) return null;

  checkIdentity(fields, report);
  // Awaited before the defaults are checked, which keeps the issues in a fixed order.
  await checkLayout(fields, root, report);
  checkDefaults(fields.defaults, report);
  // This looks at the whole list, so an error that the caller had put there before also leads to
  // null. Warnings do not.
  return hasError(issues) ? null : toManifest(fields);
}

/**
 * Null comes with exactly one reported issue, whether the file is unreadable, too large, not JSON
 * or not an object.
 */
async function readFields(root: string, report: Report): Promise<Fields | null> {
  try {
    const value: unknown = JSON.parse(String(await readUpTo(join(root, MANIFEST_FILE), MAX_MANIFEST_MB)));
    if (isRecord(value)) return value;
    report("E_MANIFEST_INVALID", "manifest.json 必须是 JSON 对象");
  } catch (error) {
    report("E_MANIFEST_INVALID", `manifest.json 解析失败：${errorMessage(error)}`);
  }
  return null;
}

function checkIdentity(fields: Fields, report: Report): void {
  if (fields.schema !== emptyManifest.schema)
    report("E_MANIFEST_INVALID", "schema 必须为 gravomi-risk-package", "schema");

  const version = requireText(fields, "schemaVersion", report);
  // Only the major version counts, and it is compared as text: "1.2.3" passes, "01.0" does not.
  if (version !== null && version.split(".")[0] !== "1") {
    report("E_SCHEMA_VERSION_UNSUPPORTED", `不支持的 schemaVersion：${version}`, "schemaVersion");
  }
  const source = requireText(fields, "source", report);
  // An empty source is text and therefore not missing, but it fails here as an unknown value.
  if (source !== null && !isRiskSource(source))
    report("E_ENUM_INVALID", `source 不在规范值内：${source}`, "source");
  requireText(fields, "generatedAt", report);

  const { generatedBy } = fields;
  // The loose comparison covers both null and an absent field.
  if (generatedBy == null) reportMissing("generatedBy", report);
  else if (!isRecord(generatedBy) || typeof generatedBy.name !== "string") {
    report("E_MANIFEST_INVALID", "generatedBy.name 必须是字符串", "generatedBy.name");
  }
}

async function checkLayout(fields: Fields, root: string, report: Report): Promise<void> {
  const file = requireText(fields, "recordFile", report);
  const format = requireText(fields, "recordFormat", report);
  if (format !== null && format !== "jsonl" && format !== "csv") {
    report("E_ENUM_INVALID", `recordFormat 只能是 jsonl 或 csv：${format}`, "recordFormat");
  }

  // The path is judged before the disk is touched, so a name such as "../x" is never looked up. A
  // null has already been reported as missing.
  if (file !== null && !isSafeRelative(file)) {
    report("E_RECORD_FILE_MISSING", "recordFile 必须是包内相对路径", "recordFile");
  } else if (file !== null && !(await findInPackage(root, file))) {
    report("E_RECORD_FILE_MISSING", `找不到记录文件 ${file}`, "recordFile");
  }
  // The default folder is judged too, when the field is absent or empty.
  if (!isSafeRelative(imageRootOf(fields)))
    report("E_MANIFEST_INVALID", "imageRoot 必须是包内相对目录", "imageRoot");
}

function checkDefaults(defaults: unknown, report: Report): void {
  // Null and an empty array pass, and the latter simply yields no defaults. A non-empty string is
  // refused.
  if (defaults && typeof defaults !== "object")
    report("E_MANIFEST_INVALID", "defaults 必须是对象", "defaults");
  // An empty or null category counts as not given.
  if (isRecord(defaults) && defaults.category && !isRiskCategory(defaults.category)) {
    report(
      "E_ENUM_INVALID",
      `defaults.category 不在规范值内：${asWritten(defaults.category)}`,
      "defaults.category",
    );
  }
}

/** The required fields have passed their checks. */
function toManifest(fields: Fields): RiskPackageManifest {
  // The cast holds because `parseManifest` gets here only without errors.
  const { schema, schemaVersion, source, generatedAt, generatedBy, recordFile, recordFormat } =
    fields as unknown as RiskPackageManifest;
  const { category, platform }: Fields = isRecord(fields.defaults) ? fields.defaults : {};
  // A platform that is not text is dropped without an issue.
  const defaults = { category: isRiskCategory(category) ? category : undefined, platform: ifText(platform) };
  return {
    schema,
    schemaVersion,
    sourceBatchId: ifText(fields.sourceBatchId) ?? null,
    source,
    generatedAt,
    generatedBy: { name: generatedBy.name, version: ifText(generatedBy.version) },
    recordFile,
    recordFormat,
    imageRoot: imageRootOf(fields),
    defaults: fields.defaults ? defaults : null,
    counts: isRecord(fields.counts) ? fields.counts : null,
    notes: ifText(fields.notes) ?? null,
  };
}

function imageRootOf(fields: Fields): string {
  // `||` also replaces an empty string. The check and the result both use this function, so the
  // folder that was judged is the one that is used.
  return ifText(fields.imageRoot) || emptyManifest.imageRoot;
}

/**
 * Null means that the issue has been reported, so callers skip their own check and no field is
 * reported twice. An empty string passes, and a number counts as missing.
 */
function requireText(fields: Fields, field: string, report: Report): string | null {
  const text = ifText(fields[field]);
  if (text === undefined) reportMissing(field, report);
  return text ?? null;
}

function reportMissing(field: string, report: Report): void {
  report("E_MANIFEST_INVALID", `manifest 缺少必填字段 ${field}`, field);
}

function ifText(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}
