import { Badge, Button } from "@renderer/components/ui";
import { CATEGORY_LABELS } from "@shared/infringement-groups";
import type { InfringementGroup } from "@shared/types";
import { Thumb } from "../thumb";
import type { Verdict } from "./actions";
import { ConclusionChip } from "./chips";

export const GROUP_CARD_PX = 92;

interface GroupCardProps {
  group: InfringementGroup;
  reviewedCount: number;
  isExpanded: boolean;
  onReview: (review: Verdict) => void;
  onUndo: () => void;
  onToggle: () => void;
}

export function GroupCard({ group, reviewedCount, isExpanded, onReview, onUndo, onToggle }: GroupCardProps) {
  const { title, reason, count, high, medium, shas } = group;
  return (
    <article aria-label={title} className="card flex items-center gap-3 px-3">
      {group.entryImage && <Thumb path={group.entryImage} size={64} />}
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-1.5 text-xs whitespace-nowrap">
          <h3 title={title} className="truncate text-sm font-medium">
            {title}
          </h3>
          <Badge>{CATEGORY_LABELS[group.category]}</Badge>
          <span className="text-gray-400">{`${count} 张`}</span>
          {high > 0 && <ConclusionChip conclusion="high" count={high} />}
          {medium > 0 && <ConclusionChip conclusion="medium" count={medium} />}
          {reviewedCount > 0 && <Badge tone="accent">{`已复核 ${reviewedCount}/${count}`}</Badge>}
        </div>
        <p title={reason} className="mt-1 line-clamp-2 text-xs text-gray-400 wrap-anywhere">
          {reason}
        </p>
      </div>
      <div className="grid shrink-0 grid-cols-2 gap-1.5">
        <Button size="sm" className="text-danger" onClick={() => onReview("risk")}>
          {`整组确认有风险（${shas.length}）`}
        </Button>
        <Button size="sm" onClick={() => onReview("safe")}>
          {`整组确认安全（${shas.length}）`}
        </Button>
        <Button size="sm" variant="ghost" disabled={reviewedCount === 0} onClick={onUndo}>
          撤销整组复核
        </Button>
        <Button size="sm" variant="ghost" aria-expanded={isExpanded} onClick={onToggle}>
          {isExpanded ? "收起图片" : "展开图片"}
        </Button>
      </div>
    </article>
  );
}
