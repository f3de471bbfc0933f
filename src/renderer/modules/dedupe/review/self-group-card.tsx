import { Badge, Button } from "@renderer/components/ui";
import type { DuplicateGroup, DuplicateItem, ItemDecision } from "@shared/types";
import { clsx } from "clsx";
import { Maximize } from "lucide-react";
import { describeSimilarity, describeSize } from "../rules";
import { statusOf } from "../store/decisions";
import { review, toggleDecision, useReviewStore } from "../store/review-store";
import { DecisionMarks, frameOf, RecommendedIcon } from "./decision-marks";
import { GroupBox, type GroupRowProps, tabIndexIn } from "./group-box";
import { ReviewPicture } from "./pictures";
import { TypeLabel } from "./type-label";

export function SelfGroupCard(props: GroupRowProps) {
  const { group, onEnterFullscreen } = props;
  const { id, items, recommendation } = group;
  const decisions = useReviewStore((state) => state.decisions[id]);
  const isAccepted = statusOf(group, decisions) === "ACCEPTED";
  const keepCount = items.filter((item) => decisions?.[item.id] === "KEEP").length;
  const tabIndex = tabIndexIn(props);

  return (
    <GroupBox {...props} tint={isAccepted && "success"} className="flex flex-col gap-2">
      <header className="flex items-center gap-2 text-xs text-gray-400">
        <h3 className="text-sm font-medium text-gray-100">
          <TypeLabel type={group.type} />
        </h3>
        {isAccepted && <Badge tone="success">已审核</Badge>}
        {isAccepted && keepCount === 0 && <Badge tone="danger">整组都不会导出</Badge>}
        <span className="ml-auto">{`相似度: ${describeSimilarity(group)}`}</span>
        <span>{`保留 ${keepCount}/${items.length} 张`}</span>
      </header>
      <div className="-m-1 flex gap-2 overflow-x-auto p-1 pb-2">
        {items.map((item) => (
          <Thumb
            key={item.id}
            group={group}
            item={item}
            decision={decisions?.[item.id]}
            tabIndex={tabIndex}
          />
        ))}
      </div>
      <footer className="flex items-center gap-3">
        <Button size="sm" tabIndex={tabIndex} onClick={() => review().keepAll(id)}>
          全部保留
        </Button>
        <p className="flex min-w-0 flex-1 items-center gap-1 text-xs text-gray-400">
          {recommendation && (
            <>
              <RecommendedIcon />
              <span className="truncate">{`系统提示：${recommendation.reason.join("、")}`}</span>
            </>
          )}
        </p>
        <Button size="sm" tabIndex={tabIndex} title="进入全屏审核（F）" onClick={onEnterFullscreen}>
          <Maximize className="size-3.5" />
          全屏审核
        </Button>
      </footer>
    </GroupBox>
  );
}

interface ThumbProps {
  group: DuplicateGroup;
  item: DuplicateItem;
  decision?: ItemDecision;
  tabIndex: number;
}

function Thumb({ group, item, decision, tabIndex }: ThumbProps) {
  const isRecommended = group.recommendation?.keepItemId === item.id;

  return (
    <div
      title={`${item.filename}\n${describeSize(item)}`}
      className={clsx("relative size-20 shrink-0 rounded ring-2", frameOf(decision, isRecommended))}
    >
      <ReviewPicture item={item} className="size-full rounded" />
      <input
        type="checkbox"
        title="保留"
        tabIndex={tabIndex}
        aria-label={`保留 ${item.filename}`}
        className="absolute top-1 left-1 size-4 cursor-pointer"
        checked={decision === "KEEP"}
        onChange={() => toggleDecision(group.id, item.id, "KEEP")}
      />
      <DecisionMarks
        tabIndex={tabIndex}
        filename={item.filename}
        isExcluded={decision === "EXCLUDE"}
        isRecommended={isRecommended}
        onToggleExclude={() => toggleDecision(group.id, item.id, "EXCLUDE")}
      />
    </div>
  );
}
