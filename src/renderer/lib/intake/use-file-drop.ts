import { type DragEvent, useState } from "react";

/**
 * Spread `dropProps` on the element that takes files, and show a `DragOverlay` while `isDragOver`. The
 * events end there, so a page does not take a drop again that a layer of its own has taken.
 */
export function useFileDrop(onFiles: (files: File[]) => unknown) {
  const [isDragOver, setDragOver] = useState(false);

  const dropProps = {
    onDragOver(event: DragEvent) {
      if (takesFiles(event)) setDragOver(true);
    },
    onDragLeave(event: DragEvent) {
      event.stopPropagation();
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDragOver(false);
    },
    onDrop(event: DragEvent) {
      setDragOver(false);
      if (takesFiles(event) && event.dataTransfer.files.length > 0) onFiles([...event.dataTransfer.files]);
    },
  };
  return { isDragOver, dropProps };
}

/** Dragged text is left to the field that it is dropped on. */
function takesFiles(event: DragEvent): boolean {
  if (!event.dataTransfer.types.includes("Files")) return false;
  event.preventDefault();
  event.stopPropagation();
  return true;
}
