import { formatCount } from "@renderer/lib/format/count";
import type { TaskOutcome } from "@renderer/lib/tasks/follow-task";
import { containsText } from "@shared/compare-text";
import { type LabelStatus, labelStatus, type TextModeCtx, vectorSkippedHint } from "@shared/label-terms";
import type { AiRunSummary, Label, LabelWithCount } from "@shared/types";

export type SortKey = "count-desc" | "created-desc" | "name-asc";

export interface LabelQuery {
  filter: "all" | "ai" | "manual";
  search: string;
  sort: SortKey;
}

/** What the user chooses in the teach panel. It is not stored: it only sets the fields of `Teaching`. */
export type TeachMode = Exclude<LabelStatus, "pending">;

export type Teaching = Pick<Label, "aiEnabled"> & Partial<Pick<Label, "textPrompt">>;

const chineseOrder = new Intl.Collator("zh-CN");

const ORDERS: Record<SortKey, (a: LabelWithCount, b: LabelWithCount) => number> = {
  "count-desc": (a, b) => b.imageCount - a.imageCount,
  "created-desc": (a, b) => b.createdAt.localeCompare(a.createdAt),
  "name-asc": (a, b) => chineseOrder.compare(a.name, b.name),
};

/** Labels that the order cannot tell apart stay as they were given. */
export function filterLabels(
  labels: LabelWithCount[],
  { filter, search, sort }: LabelQuery,
): LabelWithCount[] {
  return labels
    .filter(({ aiEnabled }) => filter === "all" || aiEnabled === (filter === "ai"))
    .filter(({ name }) => containsText(name, search))
    .sort(ORDERS[sort]);
}

export function teachModeOf(status: LabelStatus): TeachMode {
  return status === "pending" ? "exemplar" : status;
}

/** Only the text mode touches the description, so that trying another mode does not lose it. */
export function teachingOf(mode: TeachMode, description: string): Teaching {
  if (mode === "text") return { aiEnabled: true, textPrompt: description.trim() || null };
  return { aiEnabled: mode === "exemplar" };
}

export function describeReadiness(labels: LabelWithCount[], ctx: TextModeCtx): string {
  const counts = { manual: 0, exemplar: 0, text: 0, pending: 0 };
  for (const label of labels) counts[labelStatus(label, ctx)]++;

  const parts = [`${counts.exemplar} 个标签已有示例`];
  if (counts.text > 0) parts.push(`${counts.text} 个一句话`);
  if (counts.pending > 0) parts.push(`${counts.pending} 个待教`);
  return parts.join(" · ");
}

export function describeRun(outcome: TaskOutcome<AiRunSummary>): string {
  if (outcome.status === "failed") return outcome.error ?? "";
  if (outcome.status !== "finished") return "已停止，打好的标签都保留";
  const { scanned, applied, skippedNoVector } = outcome.result;
  const skipped = skippedNoVector > 0 ? `（${vectorSkippedHint(skippedNoVector)}）` : "";
  return `扫描 ${formatCount(scanned)} 张，新增 ${formatCount(applied)} 条 AI 标签${skipped}`;
}
