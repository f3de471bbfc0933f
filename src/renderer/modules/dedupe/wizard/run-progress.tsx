import { TaskProgressStrip } from "@renderer/components/tool-page";
import { attempt } from "@renderer/lib/requests/attempt";
import { useTaskStore } from "@renderer/stores/task-store";

export function RunProgress({ taskId }: { taskId: string | null }) {
  if (!taskId) return null;
  const cancel = () => attempt(() => useTaskStore.getState().cancel(taskId));
  return (
    <div className="shrink-0 border-b px-6 pt-2">
      <TaskProgressStrip task={{ taskId, cancel }} />
    </div>
  );
}
