import type { PreviewItem } from "@renderer/lib/intake/intake";
import { ThumbnailMemory } from "@renderer/lib/pictures/thumbnails";
import { useVirtualGrid } from "@renderer/lib/pictures/use-virtual-grid";
import { clsx } from "clsx";
import { type KeyboardEvent, useEffect, useState } from "react";
import { CAPTION_HEIGHT_PX, PreviewCard } from "./preview-card";

interface PreviewGridProps {
  items: PreviewItem[];
  onRemove?: (path: string) => void;
  /** The least width of a column, in pixels. */
  minCol?: number;
  /** False inside a page that scrolls as a whole. */
  scrolls?: boolean;
}

/** Draws only the cards in view. To scroll by itself, it needs a height from its container. */
export function PreviewGrid({ items, onRemove, minCol = 140, scrolls = true }: PreviewGridProps) {
  const { scroller, gridStyle, columns, start, end } = useVirtualGrid({
    count: items.length,
    minColumnPx: minCol,
    gapPx: 12,
    extraHeightPx: CAPTION_HEIGHT_PX,
  });
  const [memory] = useState(() => new ThumbnailMemory());
  useEffect(() => memory.keepOnly(new Set(items.map((item) => item.path))), [memory, items]);

  // Tab stops at one card and the arrows lead to the others; a long list would otherwise trap the keyboard.
  const [lastFocused, setLastFocused] = useState(0);
  const tabStop = Math.max(start, Math.min(end - 1, lastFocused));

  const focusCard = (index: number): boolean => {
    const card = scroller.current?.querySelectorAll("figure")[index - start];
    card?.querySelector("button")?.focus({ preventScroll: true });
    card?.scrollIntoView({ block: "nearest" });
    if (card) setLastFocused(index);
    return !!card;
  };
  const followArrow = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }[event.key];
    if (step && onRemove && focusCard(tabStop + step)) event.preventDefault();
  };
  const remove = (path: string, index: number) => {
    // The button is about to vanish with the focus on it.
    if (document.activeElement?.matches(":focus-visible") && !focusCard(index + 1)) focusCard(index - 1);
    setLastFocused(index);
    onRemove?.(path);
  };

  return (
    <div
      ref={scroller}
      className={clsx(
        "w-full",
        scrolls && "h-full min-h-0 overflow-y-auto [scrollbar-gutter:stable] focus-visible:-outline-offset-2",
      )}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the cards' buttons */}
      <div style={gridStyle} onKeyDown={followArrow}>
        {items.slice(start, end).map((item, offset) => (
          <PreviewCard
            key={item.path}
            item={item}
            memory={memory}
            tabIndex={start + offset === tabStop ? 0 : -1}
            onRemove={onRemove && (() => remove(item.path, start + offset))}
          />
        ))}
      </div>
    </div>
  );
}
