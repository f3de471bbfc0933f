/*
 * Shows the figures of a dedupe result as a row of small cards. All but one are read straight from
 * the result.
 */
import type { DedupeResultV2 } from "@shared/types";
import { clsx } from "clsx";
import { useKeptCount } from "../export/use-kept-count";

export function DedupeSummary({ result }: { result: DedupeResultV2 }) {
  // Comes from a hook and not from the result, because what is kept depends on more than the
  // scan's own figures.
  const kept = useKeptCount();
  return (
    <dl className="flex flex-wrap gap-2">
      <Stat label="总数" value={result.total} />
      <Stat label="重复组" value={result.groups.length} />
      <Stat label="自动处理" value={result.autoProcessed} className="text-success" />
      <Stat label="需审核" value={result.needsReview} className="text-warning" />
      <Stat label="可用" value={kept} className="text-accent" />
      <Stat label="无法分析" value={result.failed.length} className="text-gray-500" />
    </dl>
  );
}

/**
 * The className colours only the number, and the label stays grey.
 */
function Stat({ label, value, className }: { label: string; value: number; className?: string }) {
  return (
    <div className="card flex items-baseline gap-1.5 rounded-md px-2.5 py-0.5">
      <dt className="text-xs text-gray-400">{label}</dt>
      <dd className={clsx("font-semibold tabular-nums", className)}>{value}</dd>
    </div>
  );
}
