import { DragOverlay } from "@renderer/components/intake";
import { useFileDrop } from "@renderer/lib/intake/use-file-drop";
import type { RunContext } from "@renderer/lib/navigation/run-context";
import { invoke } from "@renderer/lib/requests/invoke";
import { useTask } from "@renderer/lib/tasks/use-task";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { useState } from "react";
import { ResultsFullscreen } from "../results/results-fullscreen";
import { BatchHistory } from "./batch-history";
import { OptionsBlock } from "./check-options";
import { DecisionPage } from "./decision-page";
import { exportActions } from "./exports";
import { Images, ImagesHeader } from "./image-list";
import { costHint, DEFAULT_OPTIONS, refusalOf, shortfallOf } from "./rules";
import { RunBar } from "./run-bar";
import { SummaryView } from "./summary-view";
import { type CheckStatus, useCheckStatus } from "./use-check-status";
import { useCostPreview } from "./use-cost-preview";
import { useImageList } from "./use-image-list";
import { type Results, useResults } from "./use-results";

export function DetectPanel({ isShown, decision }: { isShown: boolean; decision: RunContext | null }) {
  const status = useCheckStatus(isShown);
  const results = useResults(isShown, decision !== null, status.refresh);
  const { summary } = results;

  return (
    <>
      {decision && (
        <DecisionPage key={`${decision.runId}:${decision.nodeId}`} {...decision} results={results} />
      )}
      {/* Its list, options and running check outlast a decision. */}
      <div hidden={!!decision} className="h-full">
        <CheckPage status={status} results={results} />
      </div>
      {summary && results.showFull && (
        <ResultsFullscreen
          key={summary.batchId}
          summary={summary}
          actions={{ ...results.reviews, ...exportActions(summary.scannedAt) }}
          onClose={() => results.setShowFull(false)}
        />
      )}
    </>
  );
}

function CheckPage({ status, results }: { status: CheckStatus; results: Results }) {
  const [options, setOptions] = useState(DEFAULT_OPTIONS);
  const task = useTask("infringement", { onFinished: showOutcome, announcesFinish: true });
  const list = useImageList(task.isRunning);
  const { paths } = list;
  const cost = useCostPreview(paths, options, status.cloud);
  const { isDragOver, dropProps } = useFileDrop(list.picker.addFromDrop);
  const { summary } = results;

  async function run(): Promise<void> {
    const refusal = refusalOf(paths.length, options, status.cloud);
    if (refusal) return toastError(refusal);
    const params = { ...options, paths, cloudServices: status.cloud?.services ?? [] };
    if (await task.start(() => invoke("infringement:run", params))) results.clear();
  }

  async function showOutcome(): Promise<void> {
    status.refresh();
    const { batch, isOpened } = await results.openFinished();
    const shortfall = batch && shortfallOf(batch);
    const whereabouts = batch && !isOpened ? "，可在「检测批次历史」中查看结果" : "";
    if (shortfall) toastError(shortfall + whereabouts);
    else toastSuccess(`侵权检测已完成${whereabouts}`);
  }

  function clear(): void {
    list.clear();
    results.clear();
  }

  return (
    <div className="flex h-full flex-col" {...dropProps}>
      {paths.length > 0 && <ImagesHeader list={list} isLocked={task.isRunning} onClear={clear} />}
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-6 pb-4 [scrollbar-gutter:stable] *:shrink-0">
        <Images list={list} isLocked={task.isRunning} />
        {paths.length > 0 && (
          <OptionsBlock
            options={options}
            status={status}
            cost={cost}
            imageCount={paths.length}
            disabled={task.isRunning}
            onChange={(change) => setOptions({ ...options, ...change })}
          />
        )}
        {summary && <SummaryView summary={summary} onOpen={() => results.setShowFull(true)} />}
        <BatchHistory revision={task.isRunning} onOpen={results.openBatch} />
      </div>
      {paths.length > 0 && (
        <RunBar task={task} hint={costHint(cost.preview, options, status.recognisesInCloud)} onRun={run} />
      )}
      {isDragOver && !task.isRunning && <DragOverlay message="松开鼠标添加待检图片" />}
    </div>
  );
}
