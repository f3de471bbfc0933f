import { ConfirmDialog } from "@renderer/components/ui";
import { formatCount } from "@renderer/lib/format/count";
import type { LabelWithCount } from "@shared/types";
import { DeletionLosses } from "../deletion-losses";
import { TRASH_HINT } from "../image-changes";
import { refreshGallery } from "../store/gallery-store";
import { BatchLabelDialog } from "./batch-label-dialog";
import { ReuseDialog } from "./reuse-dialog";
import type { BatchOps } from "./use-batch-ops";

/** Said every time: a cell does not tell that other stores reuse its image. */
const SHARED_USE = "mt-2 text-warning";

export function BatchDialogs({ ops, labels }: { ops: BatchOps; labels: LabelWithCount[] }) {
  const { ids, dialog } = ops;
  const close = () => ops.setDialog(null);

  return (
    <>
      {dialog === "label" && (
        <BatchLabelDialog labels={labels} imageIds={ids} onDone={refreshGallery} onClose={close} />
      )}
      {dialog === "reuse" && <ReuseDialog imageIds={ids} onDone={refreshGallery} onClose={close} />}
      <ConfirmDialog
        open={dialog === "unavailable"}
        title="批量下架"
        confirmText={`下架 ${formatCount(ids.length)} 张`}
        onConfirm={ops.doBatchUnavailable}
        onCancel={close}
      >
        {`确认将已选的 ${formatCount(ids.length)} 张图片标记为下架？下架后图片在图库中半透明显示，归档文件不会被删除，随时可恢复上架。`}
        <p className={SHARED_USE}>有复用的图片会在所有店铺一并下架。</p>
      </ConfirmDialog>
      <ConfirmDialog
        open={dialog === "delete"}
        danger
        title="批量删除图片"
        confirmText={`删除 ${formatCount(ids.length)} 张`}
        onConfirm={ops.doBatchDelete}
        onCancel={close}
      >
        {`确认删除已选的 ${formatCount(ids.length)} 张图片？归档文件将移入回收站${TRASH_HINT}，图片记录会从图库移除。`}
        <p className={SHARED_USE}>有复用的图片会在所有店铺一并删除。</p>
        <DeletionLosses />
      </ConfirmDialog>
    </>
  );
}
