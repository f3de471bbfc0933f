import { FilePicture } from "@renderer/components/pictures";
import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import { type Thumbnail, ThumbnailMemory } from "@renderer/lib/pictures/thumbnails";
import { invoke } from "@renderer/lib/requests/invoke";
import type { DedupeHit, DuplicateItem } from "@shared/types";
import { clsx } from "clsx";

/** Shared by the list and the full screen, so that each picture is decoded once. */
export const reviewThumbnails = new ThumbnailMemory();

/** A new image. It lies on the machine that ran the detection, which need not be this one. */
export function ReviewPicture({ item, className }: { item: DuplicateItem; className: string }) {
  return (
    <FilePicture
      path={item.path}
      alt={item.filename}
      placeholder=""
      read={readReviewThumbnail}
      memory={reviewThumbnails}
      className={clsx("[&_.checkerboard:not(:has(img,svg))]:animate-pulse", className)}
    />
  );
}

export function readReviewThumbnail(path: string): Promise<Thumbnail> {
  return invoke("dedupe:thumb", { path }).then(
    (src) => ({ src, missing: false, unreadable: false }),
    () => ({ src: "", missing: false, unreadable: true }),
  );
}

/** An archived image's thumbnail. */
export function HitPicture({ hit, className }: { hit: DedupeHit; className: string }) {
  return (
    <img
      src={toGravomiFileUrl(hit.thumbPath)}
      alt={hit.name}
      loading="lazy"
      draggable={false}
      className={clsx("checkerboard aspect-square rounded object-contain", className)}
    />
  );
}

export function HitPlace({ hit: { storeName, categoryName } }: { hit: DedupeHit }) {
  return (
    <span title={`${storeName} / ${categoryName}`} className="block min-w-0 truncate text-gray-400">
      {`${storeName}/${categoryName}`}
    </span>
  );
}
