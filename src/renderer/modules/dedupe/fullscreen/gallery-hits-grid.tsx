/*
 * Draws the gallery hits as a grid of clickable cards, with a column count that the user picks and
 * the app remembers. The column count and the cell width set the row height, and useVirtualGrid
 * answers with the range of hits to mount. A click on a card stores that hit's index, and while
 * the index is not null the preview lies over the section. The preview moves the same index and
 * closes by setting it back to null.
 */
import { SegmentedControl } from "@renderer/components/ui";
import { useStoredPreference } from "@renderer/lib/hooks/use-stored-preference";
import { useVirtualGrid } from "@renderer/lib/pictures/use-virtual-grid";
import { formatSimilarity } from "@shared/dedupe";
import type { DedupeHit } from "@shared/types";
import { clsx } from "clsx";
import { useState } from "react";
import { HitPicture, HitPlace } from "../review/pictures";
import { simColor } from "../rules";
import { HitPreviewModal } from "./hit-preview";

const COLS_OPTIONS = [1, 2, 3, 4, 5, 6, 8].map((n) => ({ value: `${n}`, label: n, title: `每行 ${n} 个` }));
/**
 * Bounds both the row height given to the grid and the maxWidth of a card, so the two must go on
 * sharing it.
 */
const MAX_CARD_PX = 160;
const CAPTION_PX = 36;

interface GalleryHitsGridProps {
  hits: DedupeHit[];
  /** With those that are not listed. */
  count: number;
}

/** Only the rows in view are drawn. */
export function GalleryHitsGrid({ hits, count }: GalleryHitsGridProps) {
  // A stored value that matches no option falls back to "4", as "7" would. The choice stays a
  // string for the control and becomes a number only for the grid.
  const [columns, setColumns] = useStoredPreference(
    "dedupe.galleryHitsCols",
    (stored) => COLS_OPTIONS.find(({ value }) => value === stored)?.value ?? "4",
  );
  // An index into all the hits, not into the mounted slice: with start at 12, the third card drawn
  // opens hit 14.
  const [previewed, setPreviewed] = useState<number | null>(null);
  const { scroller, gridStyle, start, end } = useVirtualGrid({
    count: hits.length,
    columns: Number(columns),
    gapPx: 12,
    // Takes the picture to be as tall as the card is wide. A cell of 120 pixels gives a row of
    // 156, and one of 300 is capped at 160 and gives 196. A taller caption needs a larger
    // CAPTION_PX, or the rows would no longer fit their cards.
    rowHeightPx: (cellWidthPx) => Math.min(cellWidthPx, MAX_CARD_PX) + CAPTION_PX,
    overscan: 3,
  });

  return (
    <section aria-label="图库相似" className="relative flex min-w-0 flex-1 flex-col">
      <header className="flex shrink-0 items-center gap-2 px-4 py-2 text-xs whitespace-nowrap text-gray-400">
        <h3 className="mr-auto text-sm font-medium text-gray-100">{`图库相似（${count}）`}</h3>
        每行
        <SegmentedControl label="每行卡片数" options={COLS_OPTIONS} value={columns} onChange={setColumns} />
        <span className="text-gray-500">
          {count > hits.length ? `列出最像的 ${hits.length} 张` : "点击卡片查看大图"}
        </span>
      </header>
      {hits.length === 0 && <p className="p-12 text-center text-gray-500">无命中</p>}
      <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto px-4 pt-1 pb-4 [scrollbar-gutter:stable]">
        <div style={gridStyle}>
          {hits.slice(start, end).map((hit, offset) => (
            <HitGridCard key={hit.imageId} hit={hit} onOpen={() => setPreviewed(start + offset)} />
          ))}
        </div>
      </div>
      {previewed !== null && (
        <HitPreviewModal
          hits={hits}
          index={previewed}
          onIndexChange={setPreviewed}
          onClose={() => setPreviewed(null)}
        />
      )}
    </section>
  );
}

function HitGridCard({ hit, onOpen }: { hit: DedupeHit; onOpen: () => void }) {
  return (
    <button
      type="button"
      title="点击查看大图"
      style={{ maxWidth: MAX_CARD_PX }}
      className="mx-auto w-full rounded text-left text-2xs"
      onClick={onOpen}
    >
      <HitPicture hit={hit} className="mb-1 w-full" />
      <span className="flex justify-between gap-1">
        <span className={clsx("font-semibold", simColor(hit.similarity))}>
          {formatSimilarity(hit.similarity)}
        </span>
        <HitPlace hit={hit} />
      </span>
      <span className="block truncate font-mono">{hit.name}</span>
    </button>
  );
}
