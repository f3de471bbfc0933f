/*
 * Shows one member of a duplicate group in the large picture viewer, where it can be kept or
 * excluded without going back to the cards. The caller owns the index, while the decisions are
 * read from and written to the review store, so the cards beneath show the same state. The picture
 * is tried from its own file first and replaced by a review thumbnail if that fails.
 */
import { PictureViewer } from "@renderer/components/pictures";
import { Button } from "@renderer/components/ui";
import { unlessHeld } from "@renderer/lib/keyboard/use-shortcuts";
import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import type { DuplicateGroup, DuplicateItem } from "@shared/types";
import { useState } from "react";
import { readReviewThumbnail } from "../review/pictures";
import { HISTORY_KEYS } from "../review/use-review-keyboard";
import { describeSize } from "../rules";
import { toggleDecision, useReviewStore } from "../store/review-store";

interface ItemLightboxProps {
  group: DuplicateGroup;
  index: number;
  onIndexChange: (index: number) => void;
  onClose: () => void;
}

export function ItemLightbox({ group: { id, items }, index, onIndexChange, onClose }: ItemLightboxProps) {
  const decisions = useReviewStore((state) => state.decisions[id]);
  const item = items[index];
  // An index that no longer points at a member draws nothing. The store hook above must stay ahead
  // of this return.
  if (!item) return null;
  // The buttons and the K and X keys share these two functions, so both ways act on the same group
  // and item. Only the keys go through unlessHeld.
  const keep = () => toggleDecision(id, item.id, "KEEP");
  const exclude = () => toggleDecision(id, item.id, "EXCLUDE");

  const actions = (
    <>
      <span className="text-2xs whitespace-nowrap text-gray-500">←/→ 切换 · K 保留 · X 排除 · Esc 关闭</span>
      <Button title="保留（K）" aria-pressed={decisions?.[item.id] === "KEEP"} onClick={keep}>
        ✓ 保留 (K)
      </Button>
      <Button
        title="排除（X）"
        aria-pressed={decisions?.[item.id] === "EXCLUDE"}
        className="aria-pressed:border-danger/50 aria-pressed:bg-danger/12 aria-pressed:text-danger"
        onClick={exclude}
      >
        ✕ 排除 (X)
      </Button>
    </>
  );

  // At the first and the last member the handler is undefined instead of clamped, so the viewer is
  // told that there is nowhere to go. With 3 items, index 2 has no onNext.
  return (
    <PictureViewer
      title={item.filename}
      note={[`${index + 1} / ${items.length}`, describeSize(item)].filter(Boolean).join(" · ")}
      actions={actions}
      shortcuts={{ ...HISTORY_KEYS, k: unlessHeld(keep), x: unlessHeld(exclude) }}
      onPrevious={index > 0 ? () => onIndexChange(index - 1) : undefined}
      onNext={index < items.length - 1 ? () => onIndexChange(index + 1) : undefined}
      onClose={onClose}
    >
      <LightboxImage key={item.id} item={item} />
    </PictureViewer>
  );
}

/** The window cannot show a TIFF, nor a file outside the staging folders; the thumbnail then stands in. */
function LightboxImage({ item: { path, filename } }: { item: DuplicateItem }) {
  // Null for as long as the original has not failed to load.
  const [fallback, setFallback] = useState<string | null>(null);

  async function fallBack(): Promise<void> {
    // Only the first error gets past this. The state is set before the thumbnail is awaited, so
    // neither a second error meanwhile nor a thumbnail that fails to load starts another read.
    if (fallback !== null) return;
    setFallback("");
    setFallback((await readReviewThumbnail(path)).src);
  }

  return (
    <img
      src={fallback || toGravomiFileUrl(path)}
      alt={filename}
      draggable={false}
      className="stage size-full rounded-lg object-contain"
      onError={fallBack}
    />
  );
}
