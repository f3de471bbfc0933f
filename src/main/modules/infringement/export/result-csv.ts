// The results as a table with one row for each finding, made for filtering in a spreadsheet.

import {
  CATEGORY_LABELS,
  CONCLUSION_META,
  COVERAGE_META,
  FINDING_SOURCE_LABELS,
  SIGNAL_LABELS,
} from "@shared/infringement-groups";
import type { InfringementFinding, InfringementResultItem } from "@shared/types";

const ITEM_HEADERS = ["文件", "SHA-256", "结论", "覆盖度", "人工复核"];
const FINDING_HEADERS = [
  "命中来源",
  "风险等级",
  "命中分类",
  "命中标签",
  "命中条目",
  "相似度",
  "置信度",
  "命中描述",
];

export const RESULT_HEADERS = [...ITEM_HEADERS, ...FINDING_HEADERS, "提示项"];

const REVIEW_LABELS = { unreviewed: "待人工确认", risk: "已确认有风险", safe: "人工确认安全（误报）" };

/** Stored results may hold values that this version does not know; they are written as they are. */
export function resultRows(item: InfringementResultItem): string[][] {
  const { filename, sha256, conclusion, coverage, review, findings } = item;
  const itemCells = [
    filename,
    sha256,
    CONCLUSION_META[conclusion]?.label ?? conclusion,
    COVERAGE_META[coverage]?.label ?? coverage,
    REVIEW_LABELS[review] ?? review,
  ];
  const signals = item.signals
    .map(({ type, label }) => `${SIGNAL_LABELS[type] ?? type}：${label}`)
    .join("；");
  const rows = findings.length > 0 ? findings.map(findingCells) : [FINDING_HEADERS.map(() => "")];
  return rows.map((cells) => [...itemCells, ...cells, signals]);
}

function findingCells(finding: InfringementFinding): string[] {
  const { source, category, similarity, confidence } = finding;
  return [
    FINDING_SOURCE_LABELS[source] ?? source,
    finding.riskLevel === "high" ? "高风险" : "中风险",
    CATEGORY_LABELS[category] ?? category,
    finding.label,
    finding.entryTitle ?? "",
    similarity == null ? "" : `${(similarity * 100).toFixed(1)}%`,
    confidence == null ? "" : `${confidence}%`,
    finding.description ?? "",
  ];
}
