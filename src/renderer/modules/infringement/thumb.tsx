import { FilePicture, Picture } from "@renderer/components/pictures";
import type { ThumbnailMemory } from "@renderer/lib/pictures/thumbnails";
import { clsx } from "clsx";
import { createContext, useContext } from "react";

const PREVIEW_EDGE_PX = 128;
/** In a smaller box a failed picture shows its icon and hover text alone. */
const CAPTION_WIDTH_PX = 56;

/** For a screen whose pictures come and go as it scrolls or changes its view. */
export const ThumbMemory = createContext<ThumbnailMemory | undefined>(undefined);

export function Thumb({ path, size = 72 }: { path: string | null; size?: number }) {
  return (
    <div
      className={clsx(
        "shrink-0 overflow-hidden rounded",
        size < CAPTION_WIDTH_PX && "[&_[title]]:text-[0px]",
      )}
      style={{ width: size, height: size }}
    >
      {path ? <StretchedThumb path={path} /> : <Picture placeholder="无图" className="size-full" />}
    </div>
  );
}

/** Fills the box around it. */
export function StretchedThumb({ path }: { path: string }) {
  return (
    <FilePicture
      path={path}
      maxEdge={PREVIEW_EDGE_PX}
      memory={useContext(ThumbMemory)}
      placeholder="…"
      className="size-full [&_img]:size-full [&_img]:object-contain"
    />
  );
}
