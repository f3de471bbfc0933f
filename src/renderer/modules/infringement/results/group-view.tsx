import { OnPicture } from "@renderer/components/pictures";
import { Folded } from "@renderer/components/ui";
import { useVirtualGrid } from "@renderer/lib/pictures/use-virtual-grid";
import { buildGroups } from "@shared/infringement-groups";
import type { InfringementGroup, InfringementResultItem } from "@shared/types";
import { Fragment, type ReactNode, useMemo, useState } from "react";
import type { ResultActions } from "./actions";
import { ConclusionChip, ReviewText } from "./chips";
import { GROUP_CARD_PX, GroupCard } from "./group-card";
import { GroupConfirmation, type PendingGroupReview } from "./group-confirmation";
import { countReviewed, withHashes } from "./rules";
import { ResultTile, TileGrid } from "./tile-grid";
import { VerdictButtons } from "./verdict-buttons";

const SHORT_REVIEW_LABELS = { unreviewed: "待确认", risk: "有风险", safe: "安全" };

interface GroupViewProps {
  items: InfringementResultItem[];
  expandedKeys: Set<string>;
  actions: ResultActions;
  onToggle: (groupKey: string) => void;
  onCloseScreen: () => void;
}

export function GroupView({ items, expandedKeys, actions, onToggle, onCloseScreen }: GroupViewProps) {
  const groups = useMemo(() => buildGroups(items), [items]);
  const ungrouped = useMemo(
    () => items.filter(({ findings, signals }) => findings.length + signals.length === 0),
    [items],
  );
  const [pending, setPending] = useState<PendingGroupReview | null>(null);

  const drawCard = (group: InfringementGroup) => (
    <GroupCard
      key={group.key}
      group={group}
      reviewedCount={countReviewed(withHashes(items, group.shas))}
      isExpanded={expandedKeys.has(group.key)}
      onReview={(review) => setPending({ group, review })}
      onUndo={() => actions.onUndoGroup(group.key, group.shas)}
      onToggle={() => onToggle(group.key)}
    />
  );

  return (
    <div className="mx-auto flex max-w-6xl flex-col gap-2">
      {groups.length === 0 && (
        <p className="py-10 text-center text-gray-500">
          本次没有命中的风险原因，可到「网格 / 表格」核对全部图片。
        </p>
      )}
      {splitAfterExpanded(groups, expandedKeys).map(({ key, cards, expanded }) => (
        <Fragment key={key}>
          <CardRun groups={cards}>{drawCard}</CardRun>
          {expanded && <GroupImages items={withHashes(items, expanded.shas)} onReview={actions.onReview} />}
        </Fragment>
      ))}
      {ungrouped.length > 0 && <UngroupedImages items={ungrouped} />}
      {pending && (
        <GroupConfirmation
          {...pending}
          onConfirm={() => {
            actions.onReviewGroup(pending.group.key, pending.group.shas, pending.review);
            setPending(null);
          }}
          onCancel={() => setPending(null)}
          onEscape={onCloseScreen}
        />
      )}
    </div>
  );
}

interface Run {
  key: string;
  cards: InfringementGroup[];
  /** The last of the cards, where its images follow it. */
  expanded?: InfringementGroup;
}

/** Between two grids of images all cards are equally high, so those out of view need only be calculated. */
function splitAfterExpanded(groups: InfringementGroup[], expandedKeys: Set<string>): Run[] {
  const runs: Run[] = [];
  let run: Run | undefined;
  for (const group of groups) {
    if (!run || run.expanded) {
      run = { key: group.key, cards: [] };
      runs.push(run);
    }
    run.cards.push(group);
    if (expandedKeys.has(group.key)) run.expanded = group;
  }
  return runs;
}

function CardRun({
  groups,
  children,
}: {
  groups: InfringementGroup[];
  children: (group: InfringementGroup) => ReactNode;
}) {
  const { scroller, gridStyle, start, end } = useVirtualGrid({
    count: groups.length,
    columns: 1,
    gapPx: 8,
    rowHeightPx: GROUP_CARD_PX,
  });
  return (
    <div ref={scroller}>
      <div style={gridStyle}>{groups.slice(start, end).map(children)}</div>
    </div>
  );
}

function GroupImages({
  items,
  onReview,
}: { items: InfringementResultItem[] } & Pick<ResultActions, "onReview">) {
  return (
    <div className="mb-2 ml-3 border-l-2 pl-3">
      <TileGrid items={items} minColumnPx={144} captionPx={84}>
        {(item) => (
          <ResultTile key={item.path} item={item} topRight={<CornerConclusion item={item} />}>
            <ReviewText review={item.review} labels={SHORT_REVIEW_LABELS} />
            <div className="flex gap-1">
              <VerdictButtons
                short
                review={item.review}
                onChoose={(verdict) => onReview(item.sha256, verdict)}
              />
            </div>
          </ResultTile>
        )}
      </TileGrid>
    </div>
  );
}

function UngroupedImages({ items }: { items: InfringementResultItem[] }) {
  return (
    <Folded summary={`无命中 / 未检测 ${items.length} 张（展开查看）`}>
      <TileGrid items={items} captionPx={32}>
        {(item) => <ResultTile key={item.path} item={item} topRight={<CornerConclusion item={item} />} />}
      </TileGrid>
    </Folded>
  );
}

function CornerConclusion({ item }: { item: InfringementResultItem }) {
  return (
    <OnPicture>
      <ConclusionChip conclusion={item.conclusion} />
    </OnPicture>
  );
}
