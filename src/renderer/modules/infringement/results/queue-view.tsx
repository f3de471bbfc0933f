import { Button } from "@renderer/components/ui";
import { unlessHeld, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { ResultCard } from "./result-card";
import type { Queue } from "./use-queue";

export function QueueView({ queue }: { queue: Queue }) {
  const { length, reviewedCount, position, inFocus, move, decide, undo } = queue;
  useShortcuts({
    ArrowRight: () => move(1),
    j: () => move(1),
    ArrowLeft: () => move(-1),
    k: () => move(-1),
    1: unlessHeld(() => decide("safe")),
    2: unlessHeld(() => decide("risk")),
    u: unlessHeld(undo),
  });

  return (
    <div className="mx-auto flex max-w-6xl flex-col gap-3">
      <div className="flex flex-wrap justify-between gap-x-4 text-xs text-gray-400">
        <p>{`待复核剩余 ${length} 张 · 已确认 ${reviewedCount} 张（高/中风险或带提示且未确认的图进入队列，确认后自动跳到下一张）`}</p>
        <p className="text-gray-500">快捷键：1 确认安全 · 2 确认有风险 · ←/→ 切换 · U 撤销</p>
      </div>
      {inFocus ? (
        <ResultCard key={inFocus.path} item={inFocus} onReview={decide} />
      ) : (
        <p className="py-16 text-center text-gray-400">
          待复核图片已全部处理完成，可点上方「导出可上架图」继续上架流程。
        </p>
      )}
      {length > 1 && (
        <nav className="flex items-center justify-center gap-3 text-xs text-gray-400 tabular-nums">
          <Button data-repeats size="sm" disabled={position === 0} onClick={() => move(-1)}>
            上一张
          </Button>
          {`第 ${position + 1} / ${length} 张`}
          <Button data-repeats size="sm" disabled={position === length - 1} onClick={() => move(1)}>
            下一张
          </Button>
        </nav>
      )}
    </div>
  );
}
