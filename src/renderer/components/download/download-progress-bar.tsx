import { ProgressBar } from "@renderer/components/ui";
import { inMiB } from "@shared/bytes";
import type { DownloadProgress } from "@shared/ipc";

const PERCENT_WITHOUT_TOTAL = 10;

export function DownloadProgressBar({ progress }: { progress: DownloadProgress | null }) {
  if (!progress) return null;
  const { done, total } = progress;
  return (
    <div className="flex w-full items-center gap-3">
      <ProgressBar
        label="下载进度"
        percent={total > 0 ? (done / total) * 100 : PERCENT_WITHOUT_TOTAL}
        className="flex-1"
      />
      {/* Wide enough for the largest model, so that the bar keeps its length as the figure grows. */}
      <span className="min-w-26 text-right text-xs whitespace-nowrap text-gray-400 tabular-nums">
        {total > 0 ? `${inMiB(done)} / ${inMiB(total)}` : inMiB(done)} MB
      </span>
    </div>
  );
}
