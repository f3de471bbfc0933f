import type { BatchSummary } from "@shared/types";

type Part = string | false;

/** "共 3 张 · 成功 2 · 失败 1 · 输出目录 …". The tool's own parts stand before and after the failures. */
export function summaryLine(
  { total, failed, outputDir }: BatchSummary,
  before: Part[],
  after: Part[] = [],
): string {
  const failures = failed.length > 0 && `失败 ${failed.length}`;
  return [`共 ${total} 张`, ...before, failures, ...after, `输出目录 ${outputDir}`]
    .filter(Boolean)
    .join(" · ");
}
