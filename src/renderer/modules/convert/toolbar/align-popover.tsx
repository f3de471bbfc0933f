/*
 * Offers nine buttons that align the images of all selected boards within the frame. A press hands
 * its horizontal and vertical direction to `applyAlign` for each selected board, then closes the
 * popover. The same pair of directions gives each button its name and its picture.
 */
import { Button, Popover } from "@renderer/components/ui";
import type { PixelSize } from "@shared/types";
import { Grid3x3 } from "lucide-react";
import { useState } from "react";
import { type Alignment, applyAlign } from "../boards/operations";
import type { Boards } from "../boards/use-boards";
import { commandKeys } from "../boards/use-keyboard";
import { ToolButton } from "./tool-button";

/**
 * Minus one is left or top, one is right or bottom. Names and icons calculate with these numbers,
 * so neither values nor order can change alone.
 */
const ALIGNMENTS: Alignment[] = [-1, 0, 1];

export function AlignPopover({ boards, target }: { boards: Boards; target: PixelSize }) {
  const [open, setOpen] = useState(false);
  const align = (h: Alignment, v: Alignment) => {
    boards.actions.withSelected((item) => applyAlign(item, target, h, v), "align");
    setOpen(false);
  };
  const trigger = (
    <ToolButton title="九宫格对齐" disabled={boards.selected.size === 0}>
      <Grid3x3 className="size-3.5" />
      对齐
    </ToolButton>
  );

  return (
    <Popover
      trigger={trigger}
      open={open}
      onOpenChange={setOpen}
      shortcuts={commandKeys(boards.actions)}
      className="grid grid-cols-3 gap-0.5 p-1.5"
    >
      {ALIGNMENTS.flatMap((v) =>
        ALIGNMENTS.map((h) => <AlignButton key={`${h}:${v}`} h={h} v={v} onClick={() => align(h, v)} />),
      )}
    </Popover>
  );
}

/** Shows the frame, and in it the place that the image will take. */
function AlignButton({ h, v, onClick }: { h: Alignment; v: Alignment; onClick: () => void }) {
  // For `h` 1 and `v` -1 the indexes are 2 and 0, which gives "上右", and the inner square starts at
  // 12, 2.
  const name = `${"上中下"[v + 1]}${"左中右"[h + 1]}`;
  return (
    <Button variant="ghost" className="w-8 p-0" title={name} aria-label={name} onClick={onClick}>
      <svg aria-hidden viewBox="0 0 24 24" className="size-5.5">
        <rect x={1} y={1} width={22} height={22} rx={2} opacity={0.75} className="fill-none stroke-current" />
        <rect
          x={7 + h * 5}
          y={7 + v * 5}
          width={10}
          height={10}
          rx={1}
          opacity={0.6}
          className="fill-current"
        />
      </svg>
    </Button>
  );
}
