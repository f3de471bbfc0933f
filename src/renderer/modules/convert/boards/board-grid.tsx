/*
 * Lays the boards out in a scrolling grid and draws a card for those between `start` and `end`.
 * The measured width of the scroller sets the side of a board, and the side sets the row height,
 * the gaps and the layout that the cards and the keyboard share. Clicks and edits leave through
 * callbacks, so the grid itself holds nothing but that width.
 */
import { useVirtualGrid, watchWidth } from "@renderer/lib/pictures/use-virtual-grid";
import type { BleedSpec, BoardItem, ClipTemplate, OutputFormat, PixelSize } from "@shared/types";
import { useLayoutEffect, useMemo, useState } from "react";
import type { PointPick } from "../assist/use-point-pick";
import { BoardCard, CAPTION_HEIGHT_PX } from "../card/board-card";
import { boardLayout } from "../card/geometry";
import { BOARD_GAP, boardSide, CARD_BORDER_PX } from "../rules";
import { templateIdOf } from "./operations";
import type { Boards } from "./use-boards";
import { useConvertKeyboard } from "./use-keyboard";

interface ConvertBoardGridProps {
  boards: Boards;
  /** The boards as they are shown, with a colour that is being tried out. */
  items: BoardItem[];
  target: PixelSize;
  bleed: BleedSpec;
  format: OutputFormat;
  cols: number;
  templates: ClipTemplate[];
  pick: PointPick;
  /** Always the same function, or every card would be drawn again with every change. */
  onSelect: (id: string, additive: boolean) => void;
}

/** Only the rows in view exist: each board has a canvas and a decoded picture. */
export function ConvertBoardGrid(props: ConvertBoardGridProps) {
  const { boards, items, target, bleed, format, cols, templates, pick, onSelect } = props;
  const { selected, actions } = boards;
  const { side, scroller, gridStyle, start, end } = useGrid(items.length, cols);
  // Memoized so that the cards get the same layout object until the side, target or bleed changes.
  const layout = useMemo(() => boardLayout(side, target, bleed), [side, target, bleed]);
  // A card's number is its place among the marks plus one: the first shows 1. An unmarked board
  // gives -1 + 1 = 0, which `||` turns into undefined.
  const markedIds = [...(pick.marks?.keys() ?? [])];
  // The layout is needed here to turn about one screen pixel into target pixels for the arrow
  // keys.
  useConvertKeyboard(boards, layout);

  return (
    <div
      ref={scroller}
      className="h-full overflow-auto bg-sunken [scrollbar-gutter:stable] focus-visible:-outline-offset-2"
      style={{ paddingBlock: layout.pad }}
    >
      <div style={gridStyle}>
        {items.slice(start, end).map((item) => (
          <BoardCard
            key={item.id}
            item={item}
            layout={layout}
            format={format}
            template={templates.find(({ id }) => id === templateIdOf(item))}
            selected={selected.has(item.id)}
            soloSelected={selected.size === 1 && selected.has(item.id)}
            markOrder={markedIds.indexOf(item.id) + 1 || undefined}
            onSelect={onSelect}
            onChange={actions.updateItem}
            onPointPick={pick.marks ? pick.mark : undefined}
          />
        ))}
      </div>
    </div>
  );
}

function useGrid(count: number, columns: number) {
  const [widthPx, setWidthPx] = useState(0);
  const side = boardSide(widthPx, columns);
  const cardPx = side + CARD_BORDER_PX;
  const gapPx = Math.round(side * BOARD_GAP);
  const grid = useVirtualGrid({ count, columns, gapPx, rowHeightPx: cardPx + CAPTION_HEIGHT_PX });
  // Runs after the scroller is attached and before the browser paints, so the starting width of 0
  // is replaced early. What `watchWidth` returns goes to React as the effect's cleanup.
  useLayoutEffect(() => watchWidth(grid.scroller.current, setWidthPx), [grid.scroller]);

  // On whole pixels: a canvas that begins between two is blurred.
  const usedPx = columns * cardPx + (columns - 1) * gapPx;
  // Centres the columns on a whole pixel: 1001 px of room for 900 px of cards gives 50, not 50.5.
  // Columns wider than the room get 0, since a negative margin would push the first one out of
  // reach.
  const marginLeft = Math.max(0, Math.floor((widthPx - usedPx) / 2));
  // The width and margin come after the spread so that they win over those of the virtual grid.
  return { ...grid, side, gridStyle: { ...grid.gridStyle, width: usedPx, marginLeft } };
}
