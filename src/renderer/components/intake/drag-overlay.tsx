import { ImageDown } from "lucide-react";
import { createPortal } from "react-dom";

/** Shown by a page while files are dragged over it. Events pass through, so the page itself takes the drop. */
export function DragOverlay({ message = "松开鼠标载入图片" }: { message?: string }) {
  return createPortal(
    <div className="pointer-events-none fixed inset-0 z-400 animate-fade-in bg-accent/10 p-3">
      <div className="flex h-full items-center justify-center rounded-xl border-2 border-dashed border-accent">
        <p
          role="status"
          className="floating flex items-center gap-2 px-6 py-4 text-base font-medium text-accent"
        >
          <ImageDown className="size-5 shrink-0" strokeWidth={1.7} />
          {message}
        </p>
      </div>
    </div>,
    document.body,
  );
}
