import { Button } from "@renderer/components/ui";
import { utcToLocalTime } from "@renderer/lib/format/local-time";
import { invoke } from "@renderer/lib/requests/invoke";
import { BatchSection } from "../batch-section";
import { CoverageChip } from "../results/chips";

const loadBatches = (query: { limit: number }) => invoke("infringement:batches", query);

export function BatchHistory({ revision, onOpen }: { revision: unknown; onOpen: (batchId: string) => void }) {
  return (
    <BatchSection
      title="检测批次历史"
      openHint="展开"
      emptyText="还没有检测批次记录。"
      load={loadBatches}
      revision={revision}
    >
      {({ batchId, scannedAt, coverage, total, high, medium, notChecked, cloudCalled, cacheHits }) => (
        <>
          <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3">
            <Button variant="link" onClick={() => onOpen(batchId)}>
              {`${utcToLocalTime(scannedAt)} · ${total} 张`}
            </Button>
            <CoverageChip coverage={coverage} />
            <span className="text-gray-200">{`高 ${high} · 中 ${medium} · 未检 ${notChecked}`}</span>
            <span>{`云端检测 ${cloudCalled} · 沿用上次结果 ${cacheHits}`}</span>
          </div>
          <Button size="sm" onClick={() => onOpen(batchId)}>
            查看结果
          </Button>
        </>
      )}
    </BatchSection>
  );
}
