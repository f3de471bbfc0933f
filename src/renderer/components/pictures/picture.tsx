import { useNearView } from "@renderer/lib/hooks/use-near-view";
import {
  type Thumbnail,
  type ThumbnailMemory,
  type ThumbnailReader,
  useThumbnailSrc,
} from "@renderer/lib/pictures/thumbnails";
import { libraryFolderIsThere, useLibraryFolderStore } from "@renderer/stores/library-folder-store";
import { clsx } from "clsx";
import { FileWarning, ImageOff, type LucideIcon } from "lucide-react";
import { useState } from "react";

interface PictureLook {
  alt?: string;
  /** Shown while there is no picture. */
  placeholder?: string;
  /** Gives the box its size, such as "aspect-square" or "size-24 rounded". */
  className?: string;
}

interface PictureProps extends Partial<Thumbnail>, PictureLook {
  /** For a thumbnail that may not have been made: without it no design is lost, and the placeholder shows. */
  optional?: boolean;
  /** When it changes, an address that failed is tried again. */
  retryKey?: unknown;
}

/** A picture, whole, on a checkerboard. An address that cannot be loaded counts as a missing file. */
export function Picture({
  src,
  missing,
  unreadable,
  alt = "",
  placeholder = "加载中…",
  optional = false,
  retryKey,
  className,
}: PictureProps) {
  // Once the library's drive is back, its pictures are there again.
  const missingRoot = useLibraryFolderStore((state) => state.missingRoot);
  const attempt = [src, retryKey, missingRoot];
  const [failed, setFailed] = useState<unknown[]>();

  function content() {
    const hasFailed = !!failed && attempt.every((part, index) => part === failed[index]);
    if (hasFailed && !optional && missingRoot) return <AwayThumb />;
    if (missing || (hasFailed && !optional)) return <MissingThumb />;
    if (unreadable) return <UnreadableThumb />;
    if (!src || hasFailed) return <span className="animate-late-in">{placeholder}</span>;
    return (
      <img
        src={src}
        alt={alt}
        draggable={false}
        decoding="async"
        className="max-h-full max-w-full"
        onError={() => {
          setFailed(attempt);
          void libraryFolderIsThere();
        }}
      />
    );
  }

  return (
    <div className={clsx("checkerboard relative overflow-hidden", className)}>
      <div className="absolute inset-0 flex items-center justify-center text-xs text-white">{content()}</div>
    </div>
  );
}

interface FilePictureProps extends PictureLook {
  path: string;
  maxEdge?: number;
  memory?: ThumbnailMemory;
  read?: ThumbnailReader;
}

/** A file outside the library. Its preview is asked for when it first comes near the visible area. */
export function FilePicture({ path, maxEdge, memory, read, className, ...look }: FilePictureProps) {
  const { ref, isNear } = useNearView();
  const [loadedPath, setLoadedPath] = useState<string>();
  const isWanted = isNear || loadedPath === path || !!memory?.get(path);
  const thumbnail = useThumbnailSrc(isWanted ? path : null, maxEdge, memory, read);
  if (thumbnail.src && loadedPath !== path) setLoadedPath(path);

  return (
    <div ref={ref} className={clsx("overflow-hidden", className)}>
      <Picture {...thumbnail} {...look} className="size-full" />
    </div>
  );
}

/** Fills the box of a picture whose file is gone. */
function MissingThumb() {
  return <FailedThumb icon={ImageOff} text="文件已丢失" title="原文件已删除、改名或所在文件夹被移走" />;
}

/** Fills the box of a picture that may well be there, on a drive that isn't. */
function AwayThumb() {
  return <FailedThumb icon={ImageOff} text="暂时读不到" title="找不到图库文件夹，接好磁盘后会自动显示" />;
}

/** Fills the box of a picture whose file is there but cannot be shown. */
function UnreadableThumb() {
  return (
    <FailedThumb icon={FileWarning} text="无法预览" title="文件可能已损坏、像素过多，或正被其他程序占用" />
  );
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
