import { FullWindowLayer, IconButton } from "@renderer/components/ui";
import type { Shortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { ChevronLeft, ChevronRight, X } from "lucide-react";
import type { ReactNode } from "react";

interface PictureViewerProps {
  title: string;
  /** Beside the title, such as "2 / 5". */
  note?: ReactNode;
  /** Buttons before the cross. */
  actions?: ReactNode;
  /** With either, there are arrows and the arrow keys act; the one that is absent is disabled. */
  onPrevious?: () => void;
  onNext?: () => void;
  /** Called for the cross, Escape and a click beside the picture. */
  onClose: () => void;
  shortcuts?: Shortcuts;
  /** One `Picture` or `FilePicture` with the class "size-full", or several to stand side by side. */
  children: ReactNode;
}

/** A picture as large as the window allows, above whatever opened it. Open while it is mounted. */
export function PictureViewer(props: PictureViewerProps) {
  const { title, note, actions, onPrevious, onNext, onClose, shortcuts, children } = props;
  const hasArrows = !!(onPrevious || onNext);

  return (
    <FullWindowLayer
      open
      label={title}
      zIndex={50}
      className="animate-fade-in"
      shortcuts={{ ArrowLeft: onPrevious, ArrowRight: onNext, ...shortcuts }}
      onClose={onClose}
    >
      <header className="flex h-12 shrink-0 items-center gap-3 border-b pr-3 pl-6">
        <p title={title} className="truncate font-semibold">
          {title}
        </p>
        <div className="flex-1 text-xs whitespace-nowrap text-gray-400 tabular-nums">{note}</div>
        {actions}
        <IconButton icon={X} size="md" label="关闭" title="关闭（Esc）" onClick={onClose} />
      </header>
      {/* biome-ignore lint/a11y: the keyboard has Escape and the cross */}
      <div
        className="flex min-h-0 flex-1 items-center gap-3 p-3"
        onClick={({ target }) => target instanceof Element && !target.closest("img, button") && onClose()}
      >
        {hasArrows && (
          <IconButton
            data-repeats
            icon={ChevronLeft}
            size="md"
            label="上一张"
            disabled={!onPrevious}
            onClick={onPrevious}
          />
        )}
        <div className="grid h-full min-w-0 flex-1 auto-cols-fr grid-flow-col grid-rows-1 gap-3">
          {children}
        </div>
        {hasArrows && (
          <IconButton
            data-repeats
            icon={ChevronRight}
            size="md"
            label="下一张"
            disabled={!onNext}
            onClick={onNext}
          />
        )}
      </div>
    </FullWindowLayer>
  );
}
