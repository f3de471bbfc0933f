import { DragOverlay, EmptyState } from "@renderer/components/intake";
import { TaskProgressStrip } from "@renderer/components/tool-page";
import { Button, FullWindowLayer } from "@renderer/components/ui";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import { attempt } from "@renderer/lib/requests/attempt";
import { useTaskStore } from "@renderer/stores/task-store";
import type { GalleryBelow } from "./gallery-below";
import { Guides } from "./guides/guides";
import { ResultStrip } from "./intake/result-strip";
import { ReviewTable } from "./review/review-table";
import { ReviewTools } from "./review/review-tools";
import { ArchiveArea } from "./submission/archive-area";
import { Confirmations } from "./submission/confirmations";
import { useWorkbench, type WorkbenchModel } from "./use-workbench";
import { WorkbenchTopBar } from "./workbench-top-bar";

/** Where images are gathered, checked row by row and sent to the archive. */
export function Workbench({ gallery }: { gallery: GalleryBelow }) {
  const workbench = useWorkbench(gallery);
  const { open, minimise, runningId, isLocked, batchReplace, intake, review, guides } = workbench;
  const { isDragOver, dropProps } = useFileDrop(intake.addFromDrop);

  return (
    <FullWindowLayer open={open} label="图片入库" onClose={minimise} {...dropProps}>
      <WorkbenchTopBar {...workbench} />
      {runningId && <RunningImport taskId={runningId} />}
      <ResultStrip {...workbench} />
      {review.rows.length === 0 ? (
        <NoImages {...workbench} />
      ) : (
        <>
          <ReviewTools {...workbench} />
          <ReviewTable review={review} disabled={isLocked} showMatch={!batchReplace} />
          <ArchiveArea {...workbench} />
        </>
      )}
      <Confirmations {...workbench} />
      <Guides {...guides} />
      {isDragOver && <DragOverlay message="松开鼠标导入图片" />}
    </FullWindowLayer>
  );
}

/** The workbench covers the sidebar, where the progress would otherwise be seen. */
function RunningImport({ taskId }: { taskId: string }) {
  const cancel = () => attempt(() => useTaskStore.getState().cancel(taskId));
  return (
    <div className="shrink-0 border-b bg-sunken px-6 pt-2">
      <TaskProgressStrip task={{ taskId, cancel }} />
    </div>
  );
}

const DROP_HINT = "将图片或整个文件夹拖入本页面，也可以点击选择多张图片。";
const CSV_HINT =
  "元信息 CSV 与图片放在同一层，或放在图片文件夹的上一层，会按文件名自动匹配（需选择文件夹或手动载入 CSV）。";

function NoImages({ batchReplace, intake, guides }: WorkbenchModel) {
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center-safe overflow-y-auto pb-6">
      <div className="w-full">
        <EmptyState
          title="选择图片（可多选）或整个文件夹"
          hint={batchReplace ? DROP_HINT : `${DROP_HINT}\n${CSV_HINT}`}
          onPickImages={intake.pickImages}
          onPickFolder={intake.pickFolder}
        />
      </div>
      <Button variant="link" className="text-xs" onClick={() => guides.show("first-use")}>
        支持的目录结构（查看图示）
      </Button>
    </div>
  );
}
