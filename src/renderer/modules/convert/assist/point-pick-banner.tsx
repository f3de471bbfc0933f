/*
 * Shows the bar of the point-pick mode, with a hint or the progress of the running batch, a button
 * that fits the marked boards and one that leaves the mode. It has no state of its own and draws
 * nothing while `marks` is null.
 */
import { Button } from "@renderer/components/ui";
import type { PointPick } from "./use-point-pick";

export function PointPickBanner({ pick: { marks, progress, fitMarked, toggle } }: { pick: PointPick }) {
  if (!marks) return null;
  // `done` is the number of boards dealt with before the current one, so a run of 4 goes from 0/4
  // to 3/4.
  const count = progress && `${progress.done}/${progress.total}`;

  return (
    <div className="flex shrink-0 items-center gap-2 border-b bg-warning/10 px-6 py-1.5 text-xs">
      <p role="status" className="min-w-0 flex-1">
        {count ? `正在批量贴合 ${count}…（第一张稍慢）` : markingHint(marks.size)}
      </p>
      <Button
        size="sm"
        variant="primary"
        title="按标记顺序逐张贴合"
        disabled={!!progress || marks.size === 0}
        onClick={fitMarked}
      >
        {count ? `贴合中 ${count}` : `批量贴合${marks.size > 0 ? `（${marks.size}）` : ""}`}
      </Button>
      <Button size="sm" disabled={!!progress} onClick={toggle}>
        完成
      </Button>
    </div>
  );
}

function markingHint(markCount: number): string {
  return markCount > 0
    ? `已标记 ${markCount} 张（角标序号 = 贴合顺序）；点错位置直接在画板上重新点击即可修正`
    : "点选模式：在需要贴合的画板上点击印花位置做记号";
}
