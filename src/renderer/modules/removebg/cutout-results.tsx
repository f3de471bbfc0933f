import { ResultPanel, summaryLine } from "@renderer/components/tool-page";
import { useVirtualGrid } from "@renderer/lib/pictures/use-virtual-grid";
import type { RemoveBgSummary } from "@shared/types";
import { useState } from "react";
import { CAPTION_HEIGHT_PX, ResultCard } from "./result-card";
import type { CutoutResult } from "./rules";
import { TunerModal } from "./tuner-modal";
import type { UpdateResult } from "./use-results";

interface CutoutResultsProps {
  summary: RemoveBgSummary;
  results: CutoutResult[];
  onUpdate: UpdateResult;
}

export function CutoutResults({ summary, results, onUpdate }: CutoutResultsProps) {
  const [tuned, setTuned] = useState<CutoutResult | null>(null);
  const { scroller, gridStyle, start, end } = useVirtualGrid({
    count: results.length,
    gapPx: 12,
    extraHeightPx: CAPTION_HEIGHT_PX,
    // Every card that is drawn costs the decoding of a whole design.
    overscan: 1,
  });

  return (
    <ResultPanel
      title="本次去背景结果"
      summary={summaryLine(summary, [`成功 ${summary.succeeded}`])}
      actions={
        results.length > 0 && (
          <p className="pt-0.5 text-xs text-gray-500">点开一张，可以再调阈值、羽化和背景</p>
        )
      }
      failures={summary.failed}
    >
      <div ref={scroller} hidden={results.length === 0}>
        <div style={gridStyle}>
          {results.slice(start, end).map((result) => (
            <ResultCard key={result.maskIndex} result={result} onUpdate={onUpdate} onOpen={setTuned} />
          ))}
        </div>
      </div>
      {tuned && (
        <TunerModal
          result={tuned}
          onSaved={(saved) => onUpdate(tuned.maskIndex, saved)}
          onClose={() => setTuned(null)}
        />
      )}
    </ResultPanel>
  );
}
