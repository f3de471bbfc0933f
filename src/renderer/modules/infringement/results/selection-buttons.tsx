import { Button } from "@renderer/components/ui";
import type { InfringementResultItem, InfringementReview } from "@shared/types";
import type { ResultActions } from "./actions";
import type { Selection } from "./use-selection";

export function SelectModeButtons({
  selection,
  filtered,
}: {
  selection: Selection;
  filtered: InfringementResultItem[];
}) {
  return (
    <>
      <Button
        size="sm"
        title="开启后点击卡片即可勾选，配合右侧批量操作"
        aria-pressed={selection.isOn}
        onClick={selection.switchMode}
      >
        多选
      </Button>
      {selection.isOn && (
        <>
          <Button variant="link" className="text-xs" onClick={() => selection.replace(filtered)}>
            全选筛选结果
          </Button>
          <Button
            variant="link"
            className="text-xs"
            disabled={selection.shas.size === 0}
            onClick={selection.clear}
          >
            清除选中
          </Button>
        </>
      )}
    </>
  );
}

export function SelectionReviewButtons({
  selection,
  onReview,
}: { selection: Selection } & Pick<ResultActions, "onReview">) {
  const count = selection.shas.size;
  if (count === 0) return null;

  const reviewAs = (review: InfringementReview) => () => {
    onReview([...selection.shas], review);
    selection.clear();
  };
  return (
    <>
      <Button
        size="sm"
        className="text-danger"
        title="把选中的图片批量标记为确认有风险"
        onClick={reviewAs("risk")}
      >
        {`确认有风险（${count}）`}
      </Button>
      <Button size="sm" title="把选中的图片批量标记为确认安全（误报）" onClick={reviewAs("safe")}>
        {`确认安全（${count}）`}
      </Button>
      <Button size="sm" variant="ghost" title="撤销选中图片的复核状态" onClick={reviewAs("unreviewed")}>
        撤销确认
      </Button>
    </>
  );
}
