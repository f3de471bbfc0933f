/*
 * Draws tracked tasks as cards, with a progress bar and a cancel button on the running ones. The
 * list reads the task store and sorts; an item draws from the task it is given and hands
 * cancelling back through `onCancel`, so it can be used without the list. A task's name links to
 * the page that follows its type, where there is one.
 */
import { ProgressBar } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { moduleRegistry } from "@renderer/modules/registry";
import { percentDone, type TrackedTask, taskTypeLabel } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { clsx } from "clsx";

/** The running tasks and those that have just ended, newest first. */
export function TaskProgressList({ className }: { className?: string }) {
  const { tasks, cancel } = useTaskStore();
  // `Object.values` returns a new array, so sorting in place does not touch the store's state.
  // Tasks started at 1, 2 and 3 come out as 3, 2, 1.
  const newestFirst = Object.values(tasks).sort((a, b) => b.startedAt - a.startedAt);
  if (newestFirst.length === 0) return null;

  return (
    <ul className={clsx("flex flex-col gap-1.5 overflow-y-auto", className)}>
      {newestFirst.map((task) => (
        <li key={task.taskId}>
          <TaskProgressItem task={task} onCancel={() => attempt(() => cancel(task.taskId))} />
        </li>
      ))}
    </ul>
  );
}

/**
 * Looked up by `task.status`: a status without an entry here would make the destructuring in
 * `TaskProgressItem` throw.
 */
const STATUS_LOOKS = {
  running: { text: "运行中", color: "text-accent" },
  finished: { text: "已完成", color: "text-success" },
  failed: { text: "失败", color: "text-danger" },
  cancelled: { text: "已取消", color: "text-gray-500" },
};

export function TaskProgressItem({ task, onCancel }: { task: TrackedTask; onCancel: () => void }) {
  const { type, status, progress, error, isCancelling } = task;
  const { text, color } = STATUS_LOOKS[status];
  const isRunning = status === "running";
  // Only a running task gets a figure, so one that failed at 3 of 3 reads 失败 without 100%. While a
  // running task has no figure, its text stands alone and its bar shows 0.
  const percent = isRunning ? percentDone([task]) : null;

  return (
    <div className="card flex flex-col gap-1 px-2.75 py-2 text-2xs">
      <div className="flex items-center justify-between gap-1">
        <TaskName type={type} />
        <span className={clsx("shrink-0 tabular-nums", color)}>
          {percent === null ? text : `${text} ${percent}%`}
        </span>
      </div>
      {/* A running task keeps the line even while it is empty: the cancel button must not move away. */}
      {(isRunning || progress.message) && (
        <p className="h-4 truncate text-gray-500" title={progress.message}>
          {progress.message}
        </p>
      )}
      {isRunning && (
        <div className="flex items-center gap-2">
          <ProgressBar percent={percent ?? 0} label={taskTypeLabel(type)} className="flex-1" />
          <button
            type="button"
            className="-m-1 rounded p-1 text-gray-400 enabled:hover:text-danger"
            disabled={isCancelling}
            onClick={onCancel}
          >
            {isCancelling ? "正在取消…" : "取消"}
          </button>
        </div>
      )}
      {status === "failed" && error && <p className="text-danger wrap-anywhere">{error}</p>}
    </div>
  );
}

function TaskName({ type }: { type: string }) {
  const label = taskTypeLabel(type);
  // The first module in the registry's order wins when several follow the type. With none, the
  // name stays plain text.
  const page = moduleRegistry.list().find(({ follows }) => follows.some((followed) => followed === type));
  if (!page) return <span className="truncate text-xs font-medium">{label}</span>;
  // The link changes only the hash, so the window does not load a new document.
  return (
    <a
      href={`#${page.route}`}
      title={`前往「${label}」页面查看`}
      className="truncate rounded-xs text-xs font-medium hover:text-accent"
    >
      {label} <span className="text-gray-500">↗</span>
    </a>
  );
}
