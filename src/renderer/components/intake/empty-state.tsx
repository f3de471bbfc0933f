/*
 * Draws a dashed box in one of two layouts, chosen by whether `onPickImages` is given. With it,
 * two buttons offer images or a folder and the box itself ignores clicks. Without it, the whole
 * box is the target, and the single button inside has no handler because its click bubbles up to
 * the box. The same choice selects the default texts, which the caller can replace one at a time.
 */
import { IconImage } from "@renderer/components/icons";
import { Button } from "@renderer/components/ui";
import { clsx } from "clsx";
import { Shrink, ZoomIn } from "lucide-react";
import type { ReactNode } from "react";

/**
 * The keys are the values that `iconKind` accepts, since its type is derived from this object.
 */
const ICONS = { picture: IconImage, zoom: ZoomIn, compress: Shrink };

const DEFAULT_TEXTS = {
  images: { title: "点击选择图片（可多选）", hint: "点击选择一张或多张图片，或将图片直接拖入本页面。" },
  folder: { title: "点击选择图片文件夹", hint: "点击此虚线框选择图片文件夹，或将图片直接拖入本页面。" },
};

interface EmptyStateProps {
  onPickFolder: () => void;
  /** Without it the whole box picks a folder. */
  onPickImages?: () => void;
  title?: string;
  hint?: ReactNode;
  iconKind?: keyof typeof ICONS;
}

/** Fills the area of an empty list and asks for images. */
export function EmptyState({
  onPickFolder,
  onPickImages,
  title,
  hint,
  iconKind = "picture",
}: EmptyStateProps) {
  const Icon = ICONS[iconKind];
  // Used through `??` below, so only null or undefined falls back to these texts; an empty string
  // from the caller is shown as it is.
  const defaults = DEFAULT_TEXTS[onPickImages ? "images" : "folder"];

  return (
    <div className="flex h-full w-full items-center-safe justify-center p-6">
      {/* biome-ignore lint/a11y: the keyboard has the button inside, whose click arrives here too */}
      <div
        onClick={onPickImages ? undefined : () => onPickFolder()}
        className={clsx(
          "group flex w-full max-w-lg flex-col items-center rounded-xl border border-dashed border-gray-700 px-8 py-10 text-center",
          "transition-colors hover:border-accent hover:bg-accent/4",
          !onPickImages && "cursor-pointer",
        )}
      >
        <Icon className="size-10 text-gray-500 transition-colors group-hover:text-accent" strokeWidth={1.2} />
        <p className="mt-4 text-base font-semibold">{title ?? defaults.title}</p>
        <div className="mt-1 text-xs text-balance break-keep whitespace-pre-line text-gray-500 wrap-anywhere">
          {hint ?? defaults.hint}
        </div>
        <div className="mt-6 flex flex-col items-center gap-3">
          {onPickImages ? (
            <>
              <Button variant="primary" onClick={() => onPickImages()}>
                选择图片（可多选）
              </Button>
              <Button variant="link" onClick={() => onPickFolder()}>
                选择整个文件夹
              </Button>
            </>
          ) : (
            <Button variant="link">选择文件夹</Button>
          )}
        </div>
      </div>
    </div>
  );
}
