import { Badge, Button } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import type { InfringementResultItem, InfringementSummary } from "@shared/types";
import { CloudFailureChip, ConclusionChip, CoverageChip } from "./chips";
import { CONCLUSION_ORDER, countOf } from "./rules";
import type { Selection } from "./use-selection";

interface ResultsHeaderProps {
  summary: InfringementSummary;
  filtered: InfringementResultItem[];
  selection: Selection;
  onClose: () => void;
}

export function ResultsHeader({ summary, filtered, selection, onClose }: ResultsHeaderProps) {
  return (
    <header className="flex h-12 shrink-0 items-center gap-2 border-b px-6 text-xs whitespace-nowrap">
      <h2 className="text-base font-semibold">检测结果</h2>
      <span className="text-gray-400">{`共 ${formatCount(summary.total)} 张`}</span>
      <CloudFailureChip summary={summary} />
      {CONCLUSION_ORDER.filter((conclusion) => countOf(summary, conclusion) > 0).map((conclusion) => (
        <ConclusionChip key={conclusion} conclusion={conclusion} count={countOf(summary, conclusion)} />
      ))}
      {summary.failed.length > 0 && <Badge tone="danger">{`处理失败 ${summary.failed.length} 张`}</Badge>}
      <CoverageChip prefix="覆盖度：" coverage={summary.coverage} />
      {selection.isOn && <SelectedCount shas={selection.shas} filtered={filtered} />}
      <span className="ml-auto text-gray-500">按 Esc 关闭</span>
      <Button size="sm" onClick={onClose}>
        关闭 ✕
      </Button>
    </header>
  );
}

/** The selection's actions also take the images that a filter hides, so their number is told. */
function SelectedCount({ shas, filtered }: { shas: Set<string>; filtered: InfringementResultItem[] }) {
  const shown = new Set(filtered.map(({ sha256 }) => sha256));
  const hiddenCount = [...shas].filter((sha256) => !shown.has(sha256)).length;
  return (
    <span className="font-medium text-accent">
      {`已选 ${shas.size} 张`}
      {hiddenCount > 0 && <span className="text-warning">{`（${hiddenCount} 张被筛选隐藏）`}</span>}
    </span>
  );
}
