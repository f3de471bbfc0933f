/*
 * Lays the review of a single group over the whole window while the store is in fullscreen mode
 * and has a result. `CurrentGroup` takes the group from the review navigation and picks the
 * gallery or the self view by its type. When there is no group to show, a closing message leads
 * back to the list.
 */
import { Button, FullWindowLayer } from "@renderer/components/ui";
import { HISTORY_KEYS, keepKeysAfterClick } from "../review/use-review-keyboard";
import { leaveFullscreen, useReviewNavigation } from "../review/use-review-navigation";
import { useReviewStore } from "../store/review-store";
import { GalleryFullscreen } from "./gallery-fullscreen";
import { SelfFullscreen } from "./self-fullscreen";

/** One group at a time, over the whole window. The list stays beneath it and follows the current group. */
export function FullscreenReview() {
  const isOpen = useReviewStore(({ reviewMode, result }) => reviewMode === "fullscreen" && result !== null);
  return (
    <FullWindowLayer
      open={isOpen}
      label="全屏审核"
      shortcuts={HISTORY_KEYS}
      onMouseDown={keepKeysAfterClick}
      onClose={leaveFullscreen}
    >
      <CurrentGroup />
    </FullWindowLayer>
  );
}

function CurrentGroup() {
  const { filtered, currentIndex, currentGroup: group, goPrev, advance } = useReviewNavigation();
  // A group without items can't be shown either, and ends in the same message as no group at all.
  const [firstItem] = group?.items ?? [];
  if (!group || !firstItem) return <NoGroup />;

  // Both views get the same props. The index counts from 0, so index 0 of 5 filtered groups reads
  // as 1 / 5.
  const view = { group, position: `第 ${currentIndex + 1} / ${filtered.length} 组`, goPrev, advance };
  // The key closes an open picture when the group changes.
  if (group.type === "GALLERY_CONFLICT")
    return <GalleryFullscreen key={group.id} newImage={firstItem} {...view} />;
  return <SelfFullscreen key={group.id} {...view} />;
}

/** The filter may hide groups that still await review. */
function NoGroup() {
  const isGallery = useReviewStore(({ result }) => result?.mode === "gallery");
  // Comes from the stats and not from the filtered list. With 3 still pending, the heading says
  // that no group matches and the text gives the 3; only at 0 does it say that the review is
  // complete.
  const pending = useReviewStore((state) => state.getStats().pending);
  const allDone = isGallery ? "所有图库冲突组已处理完毕" : "所有重复组已处理完毕";
  return (
    <div className="m-auto flex flex-col items-center gap-2">
      <h2 className="text-lg font-semibold">{pending > 0 ? "没有符合条件的重复组" : "审核完成"}</h2>
      <p className="text-gray-400">{pending > 0 ? `筛选之外还有 ${pending} 组待审核` : allDone}</p>
      <Button variant="primary" className="mt-4" onClick={leaveFullscreen}>
        返回列表
      </Button>
      <p className="text-xs text-gray-500">按 Esc 快速返回</p>
    </div>
  );
}
