import { Button, Notice } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import type { InfringementSummary } from "@shared/types";
import { useEffect, useRef } from "react";
import { ConclusionChip, CoverageChip, ExportGroupChip } from "../results/chips";
import { CloudFailureNotice } from "../results/cloud-failure-notice";
import { FailureList } from "../results/failure-list";
import { byExportGroup, CONCLUSION_ORDER, countOf, EXPORT_GROUP_ORDER } from "../results/rules";
import { VectorGapNotice } from "../results/vector-gap-notice";
import { hadNoSource } from "./rules";

export function SummaryView({ summary, onOpen }: { summary: InfringementSummary; onOpen: () => void }) {
  const { total, coverage, cloudCalled, cacheHits, localEntries, failed } = summary;
  const groups = byExportGroup(summary.items);
  const block = useRef<HTMLElement>(null);
  useEffect(() => void block.current?.scrollIntoView({ block: "nearest" }), []);

  return (
    <section ref={block} aria-label="检测摘要" className="card flex scroll-my-4 flex-col gap-3 bg-sunken p-4">
      <CloudFailureNotice summary={summary} />
      <div className="flex flex-wrap items-center gap-1.5">
        <h2 className="mr-1 font-semibold">{`检测完成：共 ${formatCount(total)} 张`}</h2>
        <CoverageChip prefix="覆盖度：" coverage={coverage} />
        {CONCLUSION_ORDER.map((conclusion) => (
          <ConclusionChip key={conclusion} conclusion={conclusion} count={countOf(summary, conclusion)} />
        ))}
        <Button size="sm" className="ml-auto" onClick={onOpen}>
          全屏查看
        </Button>
      </div>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-xs text-gray-400">
        <div className="flex gap-1.5">
          {EXPORT_GROUP_ORDER.map((group) => (
            <ExportGroupChip key={group} group={group} count={groups[group].length} />
          ))}
        </div>
        <span>{`实际云端调用 ${cloudCalled} 张（计费）`}</span>
        <span>{`沿用上次结果 ${cacheHits} 张`}</span>
        <span>{`本地有效条目 ${localEntries} 条`}</span>
        {failed.length > 0 && <span className="text-danger">{`处理失败 ${failed.length} 张`}</span>}
      </div>
      {hadNoSource(summary) && (
        <Notice tone="warning">
          本次没有可用的比对来源：风险库为空且未开启云端。结论为「未检测」，不代表图片安全。
        </Notice>
      )}
      <VectorGapNotice count={summary.entriesWithoutVector} />
      <FailureList failed={failed} />
    </section>
  );
}
