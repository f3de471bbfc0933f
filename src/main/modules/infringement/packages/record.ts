// Checks one record and brings it into one form. Nothing that decides behaviour is ever guessed.

import { posix } from "node:path";
import type {
  RiskCategory,
  RiskEntry,
  RiskKind,
  RiskPackageIssue,
  RiskPackageManifest,
  RiskSource,
  RiskVerdict,
} from "@shared/types";
import { cleanKeywords, isRiskCategory, isRiskSource } from "../library/rules";
import { asWritten, type Report, reportTo } from "./issues";
import type { RawRecord } from "./record-file";
import { type RecordImage, readRecordImage } from "./record-image";

type Judgement = Pick<RiskEntry, "kind" | "verdict" | "source" | "category" | "score" | "keywords" | "title">;
type Details = Pick<RiskEntry, "description" | "externalRef" | "productId" | "platform" | "negativeOf">;

/** While it has errors, `kind` and `verdict` may hold whatever was written. */
export interface ParsedRiskRecord extends Judgement, Details, RecordImage {
  line: number;
  /**
   * As written; it is not checked to be a date.
   */
  occurredAt: string | null;
  raw: object | null;
  /**
   * The array stays open after normalizing: a repeated reference is added to it later.
   */
  issues: RiskPackageIssue[];
}

const KINDS: RiskKind[] = ["image", "text", "negative"];
const VERDICTS: RiskVerdict[] = ["violation", "suspect", "normal"];

/**
 * Bad content does not throw but is collected in `issues`, so one pass shows everything wrong with
 * a record.
 */
export async function normalizeRecord(
  { line, fields }: RawRecord,
  root: string,
  manifest: RiskPackageManifest,
): Promise<ParsedRiskRecord> {
  const issues: RiskPackageIssue[] = [];
  const report = reportTo(issues, line);
  const text = (field: string) => textOf(fields[field]);

  const kind = readChoice(text("kind"), KINDS, "kind", "缺少 kind", report);
  const verdict = readChoice(
    text("verdict"),
    VERDICTS,
    "verdict",
    "缺少 verdict（verdict 不允许使用默认值）",
    report,
  );
  // An unknown source also falls back to the manifest's, but leaves an error behind.
  const source = readSource(text("source"), report) ?? manifest.source;
  const category = readCategory(text("category") ?? manifest.defaults?.category, report);
  // Score and keywords are passed on raw, because `text` would drop a number or a list.
  const score = readScore(fields.score, report);
  const keywords = readKeywords(fields.keywords);
  // Judged by what is written, not by what is found: a missing file is not reported a second time
  // as a missing field.
  checkKind({ kind, verdict, keywords, hasImage: text("image") !== null }, report);
  const declared = { kind, image: text("image"), sha256: text("image_sha256") };
  const image = await readRecordImage(declared, root, manifest.imageRoot, report);

  // `raw` may be given as an object, or as JSON text in `raw_json`, the form a CSV cell can hold;
  // the object wins. A title is derived just when none is written.
  return {
    line,
    kind: kind ?? "image",
    verdict: verdict ?? "violation",
    source,
    category,
    score,
    keywords,
    ...image,
    title: text("title") ?? deriveTitle(kind, image.imageRelative, report),
    description: text("description"),
    externalRef: text("external_ref"),
    productId: text("product_id"),
    platform: text("platform") ?? manifest.defaults?.platform ?? null,
    occurredAt: text("occurred_at"),
    negativeOf: text("negative_of"),
    raw: asObject(fields.raw) ?? parseRaw(text("raw_json"), report),
    issues,
  };
}

/** Anything but a text with something in it counts as absent, also a number. */
function textOf(value: unknown): string | null {
  // The text comes back trimmed: " a " gives "a", while "  " and 5 give null.
  return (typeof value === "string" && value.trim()) || null;
}

function readChoice<Choice extends string>(
  text: string | null,
  choices: Choice[],
  field: string,
  missingMessage: string,
  report: Report,
): Choice | null {
  if (text === null) report("E_REQUIRED_FIELD", missingMessage, field);
  else if (!choices.includes(text as Choice)) reportUnknown(field, text, report);
  // An unknown value is returned as it is, despite the type, so that messages can show it. Look at
  // the issues before relying on it.
  return text as Choice | null;
}

function readSource(text: string | null, report: Report): RiskSource | null {
  if (text === null || isRiskSource(text)) return text;
  reportUnknown("source", text, report);
  return null;
}

/**
 * An unknown category is an error, a missing one a warning; both end as "other".
 */
function readCategory(text: string | undefined, report: Report): RiskCategory {
  if (isRiskCategory(text)) return text;
  if (text) reportUnknown("category", text, report);
  else report("W_CATEGORY_MISSING", "未填类别，已归入 other", "category");
  return "other";
}

function reportUnknown(field: string, text: string, report: Report): void {
  report("E_ENUM_INVALID", `${field} 不在规范值内：${text}`, field);
}

function readScore(value: unknown, report: Report): number | null {
  // Blank text has to be caught here, since `Number("")` is 0 and would pass as a score.
  if (value == null || (typeof value === "string" && !value.trim())) return null;
  const score = typeof value === "string" ? Number(value) : value;
  // "85" becomes 85. "abc" becomes NaN, which fails both comparisons and is refused like 101.
  if (typeof score === "number" && score >= 0 && score <= 100) return score;
  report("E_SCORE_RANGE", `score 必须在 0–100：${asWritten(value)}`, "score");
  return null;
}

function readKeywords(value: unknown): string[] {
  if (Array.isArray(value)) return cleanKeywords(value.filter((keyword) => typeof keyword === "string"));
  // A plain comma does not separate: "a|b、c" gives three keywords, "a,b" one.
  return cleanKeywords(textOf(value)?.split(/[|，、]/) ?? []);
}

/**
 * The rules are independent, so a text record with an image and no keywords gets two errors. An
 * unknown or missing kind matches none of them.
 */
function checkKind(
  record: { kind: RiskKind | null; verdict: RiskVerdict | null; keywords: string[]; hasImage: boolean },
  report: Report,
): void {
  const { kind, verdict, keywords, hasImage } = record;
  const refuse = (field: string, message: string) => report("E_KIND_CONSTRAINT", message, field);
  if (kind === "text" && hasImage) refuse("image", "text 记录禁止 image");
  if (kind === "text" && keywords.length === 0) refuse("keywords", "text 记录至少需要 1 个关键词");
  if (kind === "image" && verdict === "normal")
    refuse("verdict", "image 记录的 verdict 只能是 violation 或 suspect");
  // A missing verdict is refused here too, in addition to the error for the empty field.
  if (kind === "negative" && verdict !== "normal") refuse("verdict", "negative 记录的 verdict 必须是 normal");
  if (kind === "image" && !hasImage) refuse("image", "image 记录必须填写 image");
}

function deriveTitle(kind: RiskKind | null, imageRelative: string | null, report: Report): string {
  // "a/cat.v2.jpg" gives "cat.v2". An image record whose path was refused has no name to derive
  // from, and gets the error for a missing title as well.
  if (kind === "image" && imageRelative) {
    report("W_TITLE_MISSING", "标题缺失，已用文件名推导", "title");
    return posix.parse(imageRelative).name;
  }
  report("E_REQUIRED_FIELD", `${kind} 记录必须填写 title`, "title");
  return "";
}

function parseRaw(json: string | null, report: Report): object | null {
  try {
    // Without text, "null" is parsed and gives null. Valid JSON that is no object, such as 5, also
    // gives null, without an issue.
    return asObject(JSON.parse(json ?? "null"));
  } catch {
    report("E_RECORD_PARSE", "raw_json 不是合法 JSON", "raw_json");
    return null;
  }
}

/** A list counts too. */
function asObject(value: unknown): object | null {
  // `typeof null` is "object" as well, which does no harm: null is returned either way.
  return typeof value === "object" ? value : null;
}
