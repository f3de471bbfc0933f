/*
 * Shows how the app reports results, status and progress. Most rows draw fixed values, and the
 * toast buttons sit beside a `NotificationCenter`. Sample tasks are used twice: passed straight to
 * `TaskProgressItem`, and written on demand into the window's task store, which is where
 * `TaskProgressList` and `TaskProgressCompact` read from.
 */
import { NotificationCenter } from "@renderer/components/notification-center";
import { TaskProgressCompact, TaskProgressItem, TaskProgressList } from "@renderer/components/tasks";
import { Badge, Button, CountBadge, Loading, ProgressBar, Spinner, type Tone } from "@renderer/components/ui";
import { RUN_STATUS_META } from "@renderer/lib/navigation/run-context";
import { newRunningTask, type TrackedTask } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import { Example, type ExampleFamily } from "./example";

export const family: ExampleFamily = { title: "Status and feedback", Examples };

/**
 * The type rejects a misspelt tone but does not notice an absent one, so a tone added to `Tone`
 * has to be added here by hand.
 */
const TONES: Tone[] = ["neutral", "accent", "success", "danger", "warning", "info", "ai", "reuse"];

/**
 * Covers a running task with progress, one without, a finished one and a failed one with its
 * error. `newRunningTask` supplies the base, and fields after the spread override it. The ids have
 * to be distinct, as they serve as React keys and as keys in the store; the id inside `progress`
 * repeats that of its task.
 */
const TASKS: TrackedTask[] = [
  {
    ...newRunningTask("1", "rebuild-vectors", 0),
    progress: { taskId: "1", done: 42, total: 100, message: "重新识别图库 A_T_DOG_000042" },
  },
  newRunningTask("2", "risk-import", 0),
  { ...newRunningTask("3", "compress", 0), status: "finished" },
  { ...newRunningTask("4", "export", 0), status: "failed", error: "未选择输出目录" },
];

function Examples() {
  // `percent={null}` shows the bar for work of unknown length, beside one fixed at 42. The run
  // statuses come from `RUN_STATUS_META` itself and are keyed by label, so two statuses must not
  // share a label.
  return (
    <>
      <Example
        name="toastSuccess, toastInfo, toastError, NotificationCenter"
        note="The only way to report a result."
      >
        <Button onClick={() => toastSuccess("店铺已创建")}>成功</Button>
        <Button onClick={() => toastInfo("同步盘点仍在进行，图片较多时需要更久，请耐心等待")}>提示</Button>
        <Button onClick={() => toastError("有长任务执行中，请等待完成或取消后再操作")}>错误</Button>
        <div className="w-44">
          <NotificationCenter />
        </div>
      </Example>
      <Example name="Badge, CountBadge">
        {TONES.map((tone) => (
          <Badge key={tone} tone={tone}>
            {tone}
          </Badge>
        ))}
        <CountBadge count={3} />
        <CountBadge count={12} />
      </Example>
      <Example name="RUN_STATUS_META">
        {Object.values(RUN_STATUS_META).map(({ label, chip }) => (
          <span key={label} className={`rounded px-1.5 py-0.5 text-2xs font-medium ${chip}`}>
            {label}
          </span>
        ))}
      </Example>
      <Example name="ProgressBar, Spinner, Loading">
        <ProgressBar percent={42} label="下载" className="w-40" />
        <ProgressBar percent={null} label="扫描" className="w-40" />
        <Spinner />
        <div className="h-8 w-40">
          <Loading />
        </div>
      </Example>
      <Example name="TaskProgressItem">
        {TASKS.map((task) => (
          <div key={task.taskId} className="w-44 self-start">
            <TaskProgressItem task={task} onCancel={() => toastInfo("任务已取消")} />
          </div>
        ))}
      </Example>
      <Example name="TaskProgressList, TaskProgressCompact" note="They show the window's task store.">
        <StoredTasks />
      </Example>
    </>
  );
}

function StoredTasks() {
  // The selector returns a boolean, so this component renders again when the store turns empty or
  // stops being empty, not at each progress update.
  const hasTasks = useTaskStore((state) => Object.keys(state.tasks).length > 0);
  // Swaps the whole `tasks` record and leaves the store's other fields alone. With tasks present
  // it writes `{}`; otherwise it writes the samples under the keys "1" to "4". Nothing is merged,
  // so whatever the record held before is gone from the view.
  const toggle = () =>
    useTaskStore.setState({
      tasks: Object.fromEntries(hasTasks ? [] : TASKS.map((task) => [task.taskId, task])),
    });

  return (
    <>
      <Button className="self-start" onClick={toggle}>
        {hasTasks ? "Empty the store" : "Fill the store"}
      </Button>
      <TaskProgressList className="w-44" />
      <TaskProgressCompact />
    </>
  );
}
