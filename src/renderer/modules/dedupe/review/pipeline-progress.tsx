import type { DedupeStage, DedupeStageStats } from "@shared/types";

const STAGES: [DedupeStage, string][] = [
  ["SCANNING", "扫描"],
  ["HASHING", "找相同文件"],
  ["PERCEPTUAL_HASH", "比构图"],
  ["EMBEDDING", "识别画面"],
  ["SELF_CLUSTER", "归组"],
  ["GALLERY_MATCH", "图库比对"],
  ["BUILDING_RESULT", "结果"],
];

const MARKS = {
  done: <span className="text-success">✓</span>,
  current: <span className="text-accent">●</span>,
  waiting: <span>○</span>,
};

export function PipelineProgress({ stages }: { stages: DedupeStageStats[] }) {
  const entries = new Map(stages.map((entry) => [entry.stage, entry]));
  const [current] = (!entries.has("COMPLETED") && STAGES.find(([stage]) => !entries.has(stage))) || [];

  function markOf(stage: DedupeStage) {
    if (entries.has(stage)) return MARKS.done;
    return stage === current ? MARKS.current : MARKS.waiting;
  }

  return (
    <ol className="flex flex-wrap gap-x-1.5 text-2xs text-gray-500">
      {STAGES.map(([stage, label], index) => {
        const entry = entries.get(stage);
        return (
          <li
            key={stage}
            title={entry ? `${label}: ${entry.count} 项, ${entry.durationMs}ms` : `${label}（未开始）`}
            className="flex gap-1"
          >
            {index > 0 && <span aria-hidden>→</span>}
            {markOf(stage)}
            {entry ? `${label} (${entry.count})` : label}
          </li>
        );
      })}
    </ol>
  );
}
