import { PictureTile } from "@renderer/components/pictures";
import { useVirtualGrid } from "@renderer/lib/pictures/use-virtual-grid";
import type { InfringementResultItem } from "@shared/types";
import type { ComponentProps, ReactNode } from "react";
import { StretchedThumb } from "../thumb";

interface TileGridProps {
  items: InfringementResultItem[];
  minColumnPx?: number;
  /** The height of what stands under a picture. */
  captionPx: number;
  /** A `ResultTile` with a key. */
  children: (item: InfringementResultItem) => ReactNode;
}

/** Draws only the tiles in view. */
export function TileGrid({ items, minColumnPx = 128, captionPx, children }: TileGridProps) {
  const { scroller, gridStyle, start, end } = useVirtualGrid({
    count: items.length,
    minColumnPx,
    gapPx: 8,
    extraHeightPx: captionPx,
  });
  return (
    <div ref={scroller}>
      <div style={gridStyle}>{items.slice(start, end).map(children)}</div>
    </div>
  );
}

type ResultTileProps = Omit<ComponentProps<typeof PictureTile>, "label" | "picture"> & {
  item: InfringementResultItem;
};

export function ResultTile({ item, children, ...props }: ResultTileProps) {
  return (
    <PictureTile label={item.filename} picture={<StretchedThumb path={item.path} />} {...props}>
      <div className="flex flex-col gap-1">
        <p title={item.path} className="truncate">
          {item.filename}
        </p>
        {children}
      </div>
    </PictureTile>
  );
}
