/*
 * Shows one hit in large over the list it came from. The caller owns the index: the arrow keys and
 * the two buttons only ask for another one through onIndexChange, and the new index comes back as
 * a prop. Each hit gets a fresh image component, which asks the main process for the full file and
 * falls back to the thumbnail.
 */
import { IconButton } from "@renderer/components/ui";
import { useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import { invoke } from "@renderer/lib/requests/invoke";
import { formatSimilarity } from "@shared/dedupe";
import type { DedupeHit } from "@shared/types";
import { clsx } from "clsx";
import { ChevronLeft, ChevronRight, X } from "lucide-react";
import { useEffect, useState } from "react";
import { simColor } from "../rules";

const ARROW = "absolute inset-y-0 my-auto rounded-full bg-raised";

interface HitPreviewModalProps {
  hits: DedupeHit[];
  index: number;
  onIndexChange: (index: number) => void;
  onClose: () => void;
}

/** Covers the hits alone, so that the new image stands beside it and can be decided. */
export function HitPreviewModal({ hits, index, onIndexChange, onClose }: HitPreviewModalProps) {
  // The arrow keys still call these at both ends, where the buttons are not drawn, so the index is
  // clamped. With 5 hits, next at index 4 asks for 4 again.
  const previous = () => onIndexChange(Math.max(0, index - 1));
  const next = () => onIndexChange(Math.min(hits.length - 1, index + 1));
  useShortcuts({ ArrowLeft: previous, ArrowRight: next, Escape: onClose });
  const hit = hits[index];
  // An index outside the list draws nothing. The return has to stay below useShortcuts, because
  // hooks must run in the same order on every render.
  if (!hit) return null;

  // Clicks bubble up to the outer element, which closes the preview unless they began inside the
  // figure. That is how the cross in the header works without a handler of its own, and why the
  // arrow buttons have to stay within the figure.
  return (
    // biome-ignore lint/a11y: the keyboard has Escape and the cross
    <div
      title="点击任意处关闭"
      className="stage absolute inset-0 flex flex-col"
      onClick={({ target }) => target instanceof Element && !target.closest("figure") && onClose()}
    >
      <header className="flex h-12 shrink-0 items-center gap-3 bg-raised pr-3 pl-4 text-xs whitespace-nowrap">
        <span className="tabular-nums">{`${index + 1} / ${hits.length}`}</span>
        <span className={clsx("font-semibold", simColor(hit.similarity))}>
          {formatSimilarity(hit.similarity)}
        </span>
        <p className="flex-1 truncate">
          {`${hit.storeName}/${hit.categoryName} · `}
          <span className="font-mono">{hit.name}</span>
        </p>
        <span className="text-2xs text-gray-500">←/→ 切换 · Esc 关闭</span>
        <IconButton icon={X} size="md" label="关闭（Esc）" />
      </header>
      <figure className="relative m-4 min-h-0 flex-1">
        <HitPreviewImage key={hit.imageId} hit={hit} />
        {index > 0 && (
          <IconButton
            data-repeats
            icon={ChevronLeft}
            size="md"
            label="上一张（←）"
            className={clsx(ARROW, "left-2")}
            onClick={previous}
          />
        )}
        {index < hits.length - 1 && (
          <IconButton
            data-repeats
            icon={ChevronRight}
            size="md"
            label="下一张（→）"
            className={clsx(ARROW, "right-2")}
            onClick={next}
          />
        )}
      </figure>
    </div>
  );
}

/** The archived file itself; its thumbnail when the image has been deleted or the window cannot show it. */
function HitPreviewImage({ hit: { imageId, thumbPath, name } }: { hit: DedupeHit }) {
  // Undefined until the request settles, which shows the pulsing placeholder. The parent keys this
  // component by imageId, so a new hit starts here again instead of showing the picture before it,
  // and a late answer for the old hit cannot replace the new one.
  const [path, setPath] = useState<string>();
  useEffect(() => {
    invoke("images:detail", { id: imageId }).then(
      ({ absolutePath }) => setPath(absolutePath || thumbPath),
      () => setPath(thumbPath),
    );
  }, [imageId, thumbPath]);

  if (!path) return <div className="size-full animate-pulse rounded bg-black/10" />;
  // If the thumbnail fails as well, onError sets the path it already has. React sees no change, so
  // there is no endless reloading.
  return (
    <img
      src={toGravomiFileUrl(path)}
      alt={name}
      draggable={false}
      className="size-full object-contain"
      onError={() => setPath(thumbPath)}
    />
  );
}
