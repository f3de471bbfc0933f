/*
 * Draws one image of a group as a square card with its decision marks, name and size. A click on
 * the picture toggles keeping it, and a double click enlarges it and takes back what its first
 * click did. The card holds no decision itself: it reports through `onToggle` and `onEnlarge` and
 * shows the `decision` it is given.
 */
import type { DuplicateItem, ItemDecision } from "@shared/types";
import { clsx } from "clsx";
import { ZoomIn } from "lucide-react";
import { type MouseEvent, useRef } from "react";
import { DecisionMarks, frameOf } from "../review/decision-marks";
import { ReviewPicture } from "../review/pictures";
import { describeSize } from "../rules";
import { pointOfReturn } from "../store/review-store";

/** As many as there are digit keys. */
export const NUMBERED_CARDS = 9;

const MARK = "absolute flex h-5 min-w-5 items-center justify-center rounded text-xs text-white";

interface FullThumbProps {
  item: DuplicateItem;
  /**
   * Counts from 0 while the card shows it plus 1. Index 0 reads 1, index 8 reads 9, and index 9
   * gets no key badge, though its tooltip still says 10.
   */
  index: number;
  /**
   * Width of the whole card; the picture is a square of the same width.
   */
  edgePx: number;
  decision?: ItemDecision;
  isRecommended: boolean;
  onToggle: (decision: "KEEP" | "EXCLUDE") => void;
  onEnlarge: () => void;
}

export function FullThumb({
  item,
  index,
  edgePx,
  decision,
  isRecommended,
  onToggle,
  onEnlarge,
}: FullThumbProps) {
  const { filename } = item;
  const frame = clsx(
    frameOf(decision, isRecommended),
    decision === "KEEP" && "shadow-[0_0_16px] shadow-success/50",
  );
  // A ref, because it must outlast the redraw that the first click causes and needs no redraw of
  // its own.
  const takeBackClick = useRef<() => void>(undefined);

  // `detail` is the browser's click count. A double click arrives as two calls, first with 1 and
  // then with 2, so the first has already toggled. Pressing the button by keyboard gives 0 and
  // counts as a single click.
  function click({ detail }: MouseEvent): void {
    if (detail < 2) {
      // Must come before `onToggle`, or the point to return to would already include the change.
      takeBackClick.current = pointOfReturn();
      onToggle("KEEP");
    } else {
      // Looking closer must change nothing, and leave nothing to undo.
      takeBackClick.current?.();
      onEnlarge();
    }
  }

  return (
    <figure style={{ width: edgePx }} className="text-center text-xs">
      <div className={clsx("group relative mb-2 aspect-square rounded-lg ring-3", frame)}>
        <ReviewPicture item={item} className="size-full rounded-lg" />
        <button
          type="button"
          title={`${filename}（${index + 1}）· 双击查看大图`}
          aria-label={`保留 ${filename}`}
          aria-pressed={decision === "KEEP"}
          className="absolute inset-0 rounded-lg outline-offset-4"
          onClick={click}
        />
        {index < NUMBERED_CARDS && (
          <kbd className={clsx(MARK, "pointer-events-none top-1 left-1 bg-black/55")}>{index + 1}</kbd>
        )}
        {decision === "KEEP" && (
          <span className={clsx(MARK, "pointer-events-none bottom-1 left-1 bg-[#15803d] px-1.5")}>保留</span>
        )}
        <button
          type="button"
          title="查看大图（双击图片）"
          className={clsx(
            MARK,
            "inset-x-0 top-1 mx-auto w-7 bg-black/55 opacity-0 group-hover:opacity-100 focus-visible:opacity-100",
          )}
          onClick={onEnlarge}
        >
          <ZoomIn className="size-3.5" />
        </button>
        <DecisionMarks
          filename={filename}
          isExcluded={decision === "EXCLUDE"}
          isRecommended={isRecommended}
          onToggleExclude={() => onToggle("EXCLUDE")}
        />
      </div>
      <figcaption className="truncate">{filename}</figcaption>
      <p className="truncate text-2xs text-gray-500">{describeSize(item)}</p>
    </figure>
  );
}
