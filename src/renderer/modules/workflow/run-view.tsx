/*
 * Shows one workflow run from its start to its end. Without a run it offers the start form, which
 * hands the new run to the setter from `useRun`; the same view then shows the facts, the node
 * rows, what was left behind and, while the run is unfinished, a button to cancel it. That button
 * only sends a request: the changed status arrives through the updates that `useRun` listens for.
 */
import { FolderPicker } from "@renderer/components/folder-picker";
import { Button } from "@renderer/components/ui";
import { RUN_STATUS_META } from "@renderer/lib/navigation/run-context";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { usePending } from "@renderer/lib/requests/use-pending";
import type { WorkflowDef, WorkflowRun } from "@shared/types";
import { useState } from "react";
import { LeftBehind } from "./left-behind";
import { NodeStates } from "./node-states";
import { isUnfinished } from "./rules";
import { useRun } from "./use-run";
import { ViewHeader } from "./view-header";

interface RunViewProps {
  /**
   * Needed even when `run` is given, because the title takes its name from here.
   */
  workflow: WorkflowDef;
  /** Without one the view begins with the form that starts a run. */
  run?: WorkflowRun;
  onClose: () => void;
}

export function RunView({ workflow, run: initial, onClose }: RunViewProps) {
  // `initial` only seeds the state. A later change of the `run` prop does not replace the run on
  // screen unless the view is mounted anew.
  const [run, showRun] = useRun(initial);
  return (
    <>
      <ViewHeader title={`运行：${workflow.name}`}>
        <Button onClick={onClose}>返回列表</Button>
      </ViewHeader>
      {run ? (
        <>
          <RunFacts run={run} />
          <NodeStates run={run} />
          <LeftBehind run={run} />
          {isUnfinished(run) && (
            <Button onClick={() => attempt(() => invoke("workflow:run-cancel", { runId: run.id }))}>
              取消运行
            </Button>
          )}
        </>
      ) : (
        <StartForm workflowId={workflow.id} onStarted={showRun} />
      )}
    </>
  );
}

function StartForm({ workflowId, onStarted }: { workflowId: string; onStarted: (run: WorkflowRun) => void }) {
  const [sourceDir, setSourceDir] = useState("");
  const starting = usePending(() =>
    attempt(async () => {
      const started = await invoke("workflow:run-start", { workflowId, sourceDir });
      // The answer to the start serves as the arguments of this request, which fetches the full
      // record that the view needs. If either request fails, or no record is found, `onStarted` is
      // not called and the form stays.
      const run = await invoke("workflow:run-status", started);
      if (run) onStarted(run);
    }),
  );

  return (
    <div className="card flex flex-col gap-1 p-4">
      <span className="text-xs font-medium text-gray-400">源文件夹</span>
      <FolderPicker
        value={sourceDir}
        title="选择源文件夹"
        placeholder="选择包含图片的文件夹"
        buttonText="浏览…"
        onChange={setSourceDir}
      />
      <Button variant="primary" className="mt-3" disabled={!sourceDir} onClick={starting.start}>
        开始运行
      </Button>
    </div>
  );
}

function RunFacts({ run: { sourceDir, runDir, status } }: { run: WorkflowRun }) {
  // The label and its class both follow from the status. The label sits in a polite live region,
  // so a screen reader announces a change of status without the focus having to move.
  const { label, text } = RUN_STATUS_META[status];
  return (
    <dl className="card grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1.5 px-4 py-3 text-xs [&>dt]:text-gray-500">
      <dt>源目录</dt>
      <dd title={sourceDir} className="truncate">
        {sourceDir}
      </dd>
      <dt>运行目录</dt>
      <dd className="flex">
        <Button
          variant="link"
          title={`在文件夹中打开：${runDir}`}
          className="max-w-full"
          onClick={() => attempt(() => invoke("app:open-path", { path: runDir }))}
        >
          <span className="truncate">{runDir}</span>
        </Button>
      </dd>
      <dt>状态</dt>
      <dd aria-live="polite" className={`font-medium ${text}`}>
        {label}
      </dd>
    </dl>
  );
}
