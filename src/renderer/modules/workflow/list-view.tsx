/*
 * Shows the saved workflows as cards and the recent runs below them. Both lists are queried here,
 * and opening anything goes through one `onOpen` callback that takes the next view: the editor, a
 * fresh run or a past one. A past run has to be turned into a view by `loadRunView` first, while
 * presets are passed on directly.
 */
import { Button, ListPlaceholder } from "@renderer/components/ui";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure } from "@renderer/stores/toast-store";
import type { WorkflowDef, WorkflowRun } from "@shared/types";
import { MODULE_LABELS } from "@shared/workflow";
import { fmtDateTime } from "./rules";
import { RunRow } from "./run-row";
import { useRuns } from "./use-runs";
import { loadRunView, type View } from "./use-view";
import { ViewHeader } from "./view-header";

type Open = (view: View) => void;

/**
 * Defined outside the component so that `useQuery` is given the same function on each render.
 */
const listPresets = () => invoke("workflow:list");

/**
 * Presets already loaded are shown even if a later reload fails. Without any, the placeholder
 * tells three cases apart, with failure checked first: failed, loaded but empty, and still
 * loading. The history is secondary, so it is left out when it fails or has no runs, with no
 * placeholder.
 */
export function ListView({ onOpen }: { onOpen: Open }) {
  const presets = useQuery(listPresets, { onError: toastFailure });
  const history = useRuns(10);

  // The delete is awaited before the reloads, which would otherwise still find the workflow. Both
  // lists are fetched again side by side; if the delete fails, neither is.
  const remove = (id: string) =>
    attempt(async () => {
      await invoke("workflow:delete", { id });
      await Promise.all([presets.reload(), history.reload()]);
    });

  return (
    <>
      <ViewHeader title="工作流预设">
        <Button variant="primary" onClick={() => onOpen({ name: "editor" })}>
          新建工作流
        </Button>
      </ViewHeader>
      {presets.data?.length ? (
        <ul className="grid gap-3 lg:grid-cols-2">
          {presets.data.map((workflow) => (
            <PresetCard
              key={workflow.id}
              workflow={workflow}
              onOpen={onOpen}
              onDelete={() => remove(workflow.id)}
            />
          ))}
        </ul>
      ) : (
        <ListPlaceholder
          state={presets.failed ? "failed" : presets.data ? "loaded" : "loading"}
          title="还没有工作流预设，点击「新建工作流」把去重、加工、入库串成一条流水线。"
          onRetry={presets.reload}
        />
      )}
      {!history.failed && !!history.data?.length && <RunHistory runs={history.data} onOpen={onOpen} />}
    </>
  );
}

interface PresetCardProps {
  workflow: WorkflowDef;
  onOpen: Open;
  onDelete: () => void;
}

/**
 * The modules are joined in the order they run, as in "A → B → C" for three nodes. `break-keep`
 * stops the labels from being split in the middle when the line wraps.
 */
function PresetCard({ workflow, onOpen, onDelete }: PresetCardProps) {
  const { name, nodes } = workflow;
  return (
    <li className="card flex min-w-0 flex-col gap-2 p-4">
      <div className="flex items-baseline gap-3">
        <h3 title={name} className="min-w-0 flex-1 truncate font-medium">
          {name}
        </h3>
        <span className="text-xs text-gray-500">{nodes.length} 个节点</span>
      </div>
      <p className="flex-1 text-xs break-keep text-gray-400">
        {nodes.map(({ moduleId }) => MODULE_LABELS[moduleId]).join(" → ")}
      </p>
      <div className="mt-1 flex gap-2">
        <Button size="sm" onClick={() => onOpen({ name: "run", workflow })}>
          运行
        </Button>
        <Button size="sm" variant="ghost" onClick={() => onOpen({ name: "editor", workflow })}>
          编辑
        </Button>
        <Button size="sm" variant="ghost" className="ml-auto hover:text-danger" onClick={onDelete}>
          删除
        </Button>
      </div>
    </li>
  );
}

/**
 * Each row gets its error and its time from the run itself; the time is that of the last update,
 * not of the start.
 */
function RunHistory({ runs, onOpen }: { runs: WorkflowRun[]; onOpen: Open }) {
  // Wrapped in `attempt` because the view is loaded asynchronously and that can fail.
  const open = (run: WorkflowRun) =>
    attempt(async () => {
      const view = await loadRunView(run.workflowId, run);
      // Without a view there is nothing to show, so the user stays on the list.
      if (view) onOpen(view);
    });

  return (
    <section className="flex flex-col gap-2">
      <ViewHeader title="运行历史" />
      <div className="card p-1">
        {runs.map((run) => (
          <RunRow
            key={run.id}
            run={run}
            error={run.error}
            time={fmtDateTime(run.updatedAt)}
            onOpen={() => open(run)}
          />
        ))}
      </div>
    </section>
  );
}
