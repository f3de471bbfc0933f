import { DragOverlay } from "@renderer/components/intake";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { useImportWorkbench } from "@renderer/modules/import";
import { canRemoteImport } from "@renderer/stores/remote-store";
import { toastError } from "@renderer/stores/toast-store";
import type { ReactNode } from "react";

interface ImportDropZoneProps {
  /** While a picture to search for is expected, one that misses its box must not start an import. */
  paused: boolean;
  children: ReactNode;
}

/** The page's main column. Files dropped on it go to the import workbench. */
export function ImportDropZone({ paused, children }: ImportDropZoneProps) {
  const { isDragOver, dropProps } = useFileDrop((files) => {
    if (paused) return;
    if (canRemoteImport()) useImportWorkbench.getState().ingestFiles(files);
    else toastError("协作模式下暂时不能入库：连不上主机，或主机的 Gravomi 版本太旧");
  });

  return (
    <div className="@container relative flex min-w-0 flex-1 flex-col" {...dropProps}>
      {children}
      {isDragOver && !paused && <DragOverlay message="松开鼠标入库图片" />}
    </div>
  );
}
