import { Button, ProgressBar } from "@renderer/components/ui";
import { type TaskHandle, useIsCancelling, useTaskProgress } from "@renderer/lib/tasks/use-task";

/** So that a task that has not counted its work yet still looks begun. */
const UNMEASURED_PERCENT = 5;

/** The progress of a page's own task, for the top of its `PinnedBar`; nothing while none runs. */
export function TaskProgressStrip({ task }: { task: Pick<TaskHandle, "taskId" | "cancel"> }) {
  const progress = useTaskProgress(task.taskId);
  const isCancelling = useIsCancelling(task.taskId);
  if (!progress) return null;
  const { done, total } = progress;
  const message = progress.message || "处理中…";

  return (
    <div className="mb-3 flex flex-col gap-1.5 text-xs">
      <div className="flex items-center gap-3">
        <p title={message} className="flex-1 truncate">
          {message}
        </p>
        {total > 0 && <span className="text-gray-400 tabular-nums">{`${Math.floor(done)}/${total}`}</span>}
        <Button
          variant="link"
          className="disabled:text-gray-400 disabled:opacity-100"
          disabled={isCancelling}
          onClick={task.cancel}
        >
          {isCancelling ? "正在取消…" : "取消"}
        </Button>
      </div>
      <ProgressBar label="处理进度" percent={total > 0 ? (done / total) * 100 : UNMEASURED_PERCENT} />
    </div>
  );
}
