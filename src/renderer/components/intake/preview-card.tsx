/*
 * Draws one image of the list as a square thumbnail above a caption of fixed height. The item's
 * path goes to the thumbnail hook, and the result is spread into `Picture`, which chooses between
 * the image, a placeholder and a failure notice. Removal is left to the parent: the button in the
 * corner only reports the click.
 */
import { Picture } from "@renderer/components/pictures";
import { formatFileSize } from "@renderer/lib/format/file-size";
import type { PreviewItem } from "@renderer/lib/intake/intake";
import { type ThumbnailMemory, useThumbnailSrc } from "@renderer/lib/pictures/thumbnails";
import { X } from "lucide-react";

/** The two lines under the picture: a card is so much higher than wide. */
export const CAPTION_HEIGHT_PX = 48;

interface PreviewCardProps {
  item: PreviewItem;
  /**
   * Without it the card has no remove button, and `tabIndex` has no effect.
   */
  onRemove?: () => void;
  /** Of the remove button. */
  tabIndex?: number;
  /**
   * `PreviewGrid` passes one instance to all its cards, because a card unmounts when it leaves the
   * drawn range and would lose anything it kept itself.
   */
  memory?: ThumbnailMemory;
}

export function PreviewCard({ item, onRemove, tabIndex, memory }: PreviewCardProps) {
  const thumbnail = useThumbnailSrc(item.path, undefined, memory);

  return (
    <figure className="card group relative min-w-0 overflow-hidden after:pointer-events-none after:absolute after:inset-0 after:rounded-[7px] after:border-accent has-focus-visible:border-accent has-focus-visible:after:border-2">
      <Picture {...thumbnail} className="aspect-square" />
      <figcaption className="px-2 py-1.5" style={{ height: CAPTION_HEIGHT_PX }}>
        <p title={item.filename} className="truncate text-xs">
          {item.filename}
        </p>
        <p className="text-2xs text-gray-500 tabular-nums">{formatFileSize(item.sizeBytes)}</p>
      </figcaption>
      {onRemove && (
        <button
          type="button"
          title="移除此图片"
          aria-label={`移除此图片：${item.filename}`}
          tabIndex={tabIndex}
          onClick={() => onRemove()}
          className="absolute top-1.5 right-1.5 flex size-6 items-center justify-center rounded-full bg-black/65 text-white opacity-0 transition group-hover:opacity-100 hover:bg-danger focus-visible:opacity-100 focus-visible:outline-offset-0 focus-visible:outline-white"
        >
          <X className="size-3.5" />
        </button>
      )}
    </figure>
  );
}
