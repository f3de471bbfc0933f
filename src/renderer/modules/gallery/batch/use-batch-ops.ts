import { formatCount } from "@renderer/lib/format/count";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import { toastSuccess } from "@renderer/stores/toast-store";
import { useMemo, useState } from "react";
import { deleteImages } from "../delete-images";
import { exportCopies, reportExport } from "../export-copies";
import type { OnImagesChanged } from "../image-changes";
import { scopeQuery } from "../store/filters";
import { useGalleryStore } from "../store/gallery-store";
import type { Selection } from "./use-selection";

export type BatchDialog = "label" | "reuse" | "unavailable" | "delete";
export type BatchOps = ReturnType<typeof useGalleryBatchOps>;

/** Labelling, exporting and reusing leave the selection for the next action; the other two end it. */
export function useGalleryBatchOps(selection: Selection, onChanged: OnImagesChanged) {
  const [dialog, setDialog] = useState<BatchDialog | null>(null);
  const [batchDeleting, setBatchDeleting] = useState(false);
  const ids = useMemo(() => [...selection.selectedIds], [selection.selectedIds]);

  const exporting = usePending(() =>
    attempt(async () => {
      const title = `导出已选的 ${formatCount(ids.length)} 张图片（按货号命名）…`;
      // A reused image leaves under the item code that its cell shows.
      const images = { ids, scope: scopeQuery(useGalleryStore.getState().nav) };
      const outcome = await exportCopies({ images, title, folderSetting: "lastGalleryExportDir" });
      if (outcome) reportExport(outcome, "文件缺失");
    }),
  );

  async function doBatchUnavailable(): Promise<void> {
    setDialog(null);
    await attempt(async () => {
      await invoke("images:set-unavailable", { ids, unavailable: true });
      toastSuccess(`已下架 ${formatCount(ids.length)} 张图片`);
      selection.finish(ids);
      onChanged(ids, { unavailable: 1 });
    });
  }

  async function doBatchDelete(): Promise<void> {
    setDialog(null);
    setBatchDeleting(true);
    await attempt(async () => {
      const { deleted, skipped } = await deleteImages(ids);
      if (deleted > 0) selection.finish(ids);
      const goneIds = ids.filter((id) => !skipped.includes(id));
      onChanged(goneIds, null);
    });
    setBatchDeleting(false);
  }

  return { ids, dialog, setDialog, batchDeleting, exporting, doBatchUnavailable, doBatchDelete };
}
