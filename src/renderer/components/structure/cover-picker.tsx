import { useCoverSrc } from "@renderer/lib/pictures/cover";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { clsx } from "clsx";
import { ImageOff, Plus, X } from "lucide-react";
import { useRef, useState } from "react";

/** `src` is empty without a cover, while it loads, and when its file cannot be shown. */
export function useCoverImage(path: string | null | undefined) {
  const libraryRoot = useSettingsStore((state) => state.settings?.libraryRoot);
  const src = useCoverSrc(path, libraryRoot);
  const [brokenSrc, setBrokenSrc] = useState("");
  return { src: src === brokenSrc ? "" : src, onError: () => setBrokenSrc(src) };
}

const BOX = "flex shrink-0 items-center justify-center overflow-hidden rounded-md border text-gray-500";
const frameOf = (src: string) => clsx(BOX, src ? "bg-sunken" : "border-dashed border-gray-700");

interface CoverPickerProps {
  /** Relative to the library root, or absolute. */
  path: string | null;
  busy?: boolean;
  /** In pixels. */
  size?: number;
  pickTitle: string;
  onPick: () => void;
  onClear: () => void;
}

export function CoverPicker({ path, busy = false, size = 40, pickTitle, onPick, onClear }: CoverPickerProps) {
  const image = useCoverImage(path);
  const pickButton = useRef<HTMLButtonElement>(null);
  const title = busy ? "处理中…" : pickTitle;
  const Placeholder = path ? ImageOff : Plus;
  const clear = () => {
    pickButton.current?.focus();
    onClear();
  };

  return (
    <div className="relative size-fit shrink-0">
      <button
        ref={pickButton}
        type="button"
        title={title}
        aria-label={title}
        disabled={busy}
        onClick={() => onPick()}
        style={{ width: size, height: size }}
        className={clsx(
          frameOf(image.src),
          "transition-colors enabled:hover:border-accent enabled:hover:text-accent disabled:opacity-50",
        )}
      >
        {image.src ? (
          <img {...image} alt="" className="size-full object-contain" />
        ) : (
          <Placeholder key={path} className={clsx("size-4", path && "animate-late-in")} />
        )}
      </button>
      {path && !busy && (
        <button
          type="button"
          title="清除封面"
          aria-label="清除封面"
          onClick={clear}
          className="absolute -top-0.75 -right-0.75 flex size-4 items-center justify-center rounded-full bg-gray-400 text-gray-950 ring-2 ring-raised transition-colors hover:bg-danger hover:text-white"
        >
          <X className="size-2.5" strokeWidth={3} />
        </button>
      )}
    </div>
  );
}

interface CoverBoxProps {
  path: string | null | undefined;
  name: string | undefined;
  /** Stands in a dashed box when there is no cover to show. Without it there is then no box. */
  placeholder?: string;
  sizePx: number;
}

/** The cover of the store or category that a select shows. */
export function CoverBox({ path, name, placeholder, sizePx }: CoverBoxProps) {
  const image = useCoverImage(path);
  if (!image.src && !placeholder) return null;
  return (
    <div
      aria-hidden
      className={clsx(frameOf(image.src), "text-2xs")}
      style={{ width: sizePx, height: sizePx }}
    >
      {image.src ? <img {...image} alt="" title={name} className="size-full object-contain" /> : placeholder}
    </div>
  );
}
