import { Button, ConfirmDialog, Notice } from "@renderer/components/ui";
import { useHostOnly } from "@renderer/stores/remote-store";
import type { ImageDetail } from "@shared/types";
import { DeletionLosses } from "../deletion-losses";
import { TRASH_HINT } from "../image-changes";
import type { Write } from "./use-detail";
import { useDetailActions } from "./use-detail-actions";

interface DetailActionsProps {
  detail: ImageDetail;
  code: string;
  write: Write;
  onDeleted: () => void;
}

export function DetailActions({ detail, code, write, onDeleted }: DetailActionsProps) {
  const actions = useDetailActions(detail, code, write, onDeleted);
  const { question, ask } = actions;
  const onHostOnly = useHostOnly();
  const onCancel = () => ask(null);

  return (
    <div className="flex flex-wrap gap-2 border-t pt-4">
      <Button size="sm" onClick={actions.reveal}>
        在文件夹中打开
      </Button>
      <Button
        size="sm"
        title="选一张新图片换掉这张，货号不变"
        disabled={actions.replacement.isPending}
        onClick={actions.pickReplacement}
        {...onHostOnly}
      >
        替换图片
      </Button>
      <Button size="sm" onClick={actions.exportCopy}>
        导出副本
      </Button>
      <Button
        size="sm"
        title="在图库中把该图片显示为半透明，表示已下架（不删除文件，随时恢复上架）"
        onClick={detail.unavailable ? actions.availability.start : () => ask({ about: "unavailable" })}
        {...onHostOnly}
      >
        {detail.unavailable ? "恢复上架" : "标记下架"}
      </Button>
      <Button size="sm" className="text-danger" onClick={() => ask({ about: "delete" })} {...onHostOnly}>
        删除
      </Button>

      <ConfirmDialog
        open={question?.about === "replace"}
        title="替换图片"
        confirmText="替换"
        onConfirm={actions.replacement.start}
        onCancel={onCancel}
      >
        {`替换后新图片将成为当前图片；原文件将移入回收站${TRASH_HINT}，不会彻底删除。确认替换？`}
        <SharedUse detail={detail} verb="替换" />
      </ConfirmDialog>
      <ConfirmDialog
        open={question?.about === "unavailable"}
        title="标记下架"
        confirmText="标记下架"
        onConfirm={actions.availability.start}
        onCancel={onCancel}
      >
        下架后该图片在图库中会以半透明显示，表示暂不对外使用（如已停售）。不会删除文件，货号与归属保留，随时可点「恢复上架」撤销。确认下架？
        <SharedUse detail={detail} verb="下架" />
      </ConfirmDialog>
      <ConfirmDialog
        open={question?.about === "delete"}
        danger
        title="删除图片"
        confirmText="删除"
        onConfirm={actions.deletion.start}
        onCancel={onCancel}
      >
        {`这张图片的归档文件将移入回收站${TRASH_HINT}，图片记录会从图库移除。确认删除？`}
        {/* Without one, its file could not be read. */}
        {!detail.proxyPath && (
          <Notice tone="warning" title="这张图的文件可能不在原来的位置" className="mt-3">
            如果在文件夹里改过名或挪动过，请先做一次「同步盘点」再删除，文件才会进回收站。
          </Notice>
        )}
        <SharedUse detail={detail} verb="删除" />
        <DeletionLosses />
      </ConfirmDialog>
    </div>
  );
}

/** A reused design is one image. From inside one store it is easily taken for that store's own copy. */
function SharedUse({ detail: { placements }, verb }: { detail: ImageDetail; verb: string }) {
  if (placements.length < 2) return null;
  const uses = placements.map(({ storeName, code }) => `${storeName}（${code}）`).join("、");
  return (
    <Notice tone="warning" title={`这张图片有复用，会在所有店铺一并${verb}`} className="mt-3">
      {uses}
    </Notice>
  );
}
