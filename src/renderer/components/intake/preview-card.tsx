import { formatFileSize, type PreviewItem } from "@renderer/lib/intake/intake";
import { type ThumbnailMemory, useThumbnailSrc } from "@renderer/lib/pictures/thumbnails";
import { FileWarning, ImageOff, type LucideIcon, X } from "lucide-react";

/** The two lines under the picture: a card is so much higher than wide. */
export const CAPTION_HEIGHT_PX = 48;

interface PreviewCardProps {
  item: PreviewItem;
  onRemove?: () => void;
  /** Of the remove button. */
  tabIndex?: number;
  memory?: ThumbnailMemory;
}

export function PreviewCard({ item, onRemove, tabIndex, memory }: PreviewCardProps) {
  const { src, missing, unreadable } = useThumbnailSrc(item.path, undefined, memory);

  return (
    <figure className="card group relative min-w-0 overflow-hidden after:pointer-events-none after:absolute after:inset-0 after:rounded-[7px] after:border-accent has-focus-visible:border-accent has-focus-visible:after:border-2">
      <div className="checkerboard relative aspect-square">
        <div className="absolute inset-0 flex items-center justify-center text-xs text-white">
          {src && <img src={src} alt="" draggable={false} className="max-h-full max-w-full" />}
          {missing && <MissingThumb />}
          {unreadable && <UnreadableThumb />}
          {!src && !missing && !unreadable && <span className="animate-late-in">加载中…</span>}
        </div>
      </div>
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

/** Fills the box of a picture whose file is gone. */
export function MissingThumb() {
  return <FailedThumb icon={ImageOff} text="文件已丢失" title="原文件已删除、改名或所在文件夹被移走" />;
}

/** Fills the box of a picture whose file is there but cannot be shown. */
export function UnreadableThumb() {
  return <FailedThumb icon={FileWarning} text="无法预览" title="文件可能已损坏，或正被其他程序占用" />;
}

function FailedThumb({ icon: Icon, text, title }: { icon: LucideIcon; text: string; title: string }) {
  return (
    <div
      title={title}
      className="flex size-full flex-col items-center justify-center gap-1 bg-gray-800 text-2xs text-gray-400"
    >
      <Icon className="size-6" strokeWidth={1.5} />
      {text}
    </div>
  );
}
