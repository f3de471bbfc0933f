import { useNearView } from "@renderer/lib/hooks/use-near-view";
import type { DuplicateGroup } from "@shared/types";
import { memo, useEffect, useRef, useState } from "react";
import { useReviewStore } from "../store/review-store";
import { GalleryCompareRow } from "./gallery-compare-row";
import { SelfGroupCard } from "./self-group-card";
import { enterFullscreen, useReviewNavigation } from "./use-review-navigation";

const PAGE_SIZE = 10;
const LOAD_AHEAD_PX = 200;

export function DuplicateGroupList({ hasFailures }: { hasFailures: boolean }) {
  const { filtered: groups, currentIndex, currentGroup } = useReviewNavigation();
  const { shownCount, showMore } = usePaging(groups, currentIndex);
  const list = useScrollToEnd();

  if (groups.length === 0) return <NoGroups hasFailures={hasFailures} />;
  return (
    <div ref={list} className="flex scroll-mb-4 flex-col gap-3 pt-1">
      {groups.slice(0, shownCount).map((group) => (
        <Row key={group.id} group={group} isCurrent={group === currentGroup} />
      ))}
      {shownCount < groups.length && (
        <EndMarker
          key={shownCount}
          text={`向下滚动加载更多…（${shownCount} / ${groups.length}）`}
          onNear={showMore}
        />
      )}
    </div>
  );
}

const Row = memo(function Row({ group, isCurrent }: { group: DuplicateGroup; isCurrent: boolean }) {
  const View = group.type === "GALLERY_CONFLICT" ? GalleryCompareRow : SelfGroupCard;
  return <View group={group} isCurrent={isCurrent} onEnterFullscreen={() => enterFullscreen(group.id)} />;
});

/** The current group always has its row, however far the keys have moved it. */
function usePaging(groups: DuplicateGroup[], currentIndex: number) {
  const filter = useReviewStore((state) => state.filter);
  const wasReviewedToEnd = useReviewStore((state) => state.scrollToBottomToken > 0);
  const [paged, setPaged] = useState({ filter, count: PAGE_SIZE });

  const pagedCount = paged.filter === filter ? paged.count : PAGE_SIZE;
  const shownCount = wasReviewedToEnd ? groups.length : Math.max(pagedCount, currentIndex + 1);
  return { shownCount, showMore: () => setPaged({ filter, count: shownCount + PAGE_SIZE }) };
}

function useScrollToEnd() {
  const list = useRef<HTMLDivElement>(null);
  const token = useReviewStore((state) => state.scrollToBottomToken);
  useEffect(() => {
    if (token > 0) list.current?.scrollIntoView({ block: "end", behavior: "smooth" });
  }, [token]);
  return list;
}

function EndMarker({ text, onNear }: { text: string; onNear: () => void }) {
  const { ref, isNear } = useNearView(LOAD_AHEAD_PX);
  useEffect(() => {
    if (isNear) onNear();
  }, [isNear, onNear]);
  return (
    <div ref={ref} className="py-2 text-center text-xs text-gray-500">
      {text}
    </div>
  );
}

/** The all-clear is given only when it is true: a filter from the first step may hide every conflict. */
function NoGroups({ hasFailures }: { hasFailures: boolean }) {
  const isGallery = useReviewStore(({ result }) => result?.mode === "gallery");
  const hasGroups = useReviewStore(({ groups }) => groups.length > 0);
  const uncompared = useReviewStore(({ result }) => result?.uncompared ?? 0);

  function text(): string {
    if (!hasGroups && hasFailures) return "完成比对的图片中没有重复组；上方无法分析的图片未经比对";
    if (!hasGroups && uncompared > 0) return "能比对的图库图片中没有重复；上方说明了哪些没有比对";
    return !hasGroups && isGallery ? "未发现与图库重复的图片，全部新图均可直接导出" : "没有符合条件的重复组";
  }
  return <p className="py-12 text-center text-gray-400">{text()}</p>;
}
