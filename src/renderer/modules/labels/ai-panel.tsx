/*
 * Shows the controls for a labelling run over the whole library: a toggle with a summary, and a
 * panel that starts, follows and stops the run, sets its threshold and clears the AI labels. The
 * run itself belongs to the caller and comes in as `run`, so closing the panel does not end it.
 * While it is in progress the stop button takes the place of the clear button, so a clearing
 * cannot be begun from here during a run.
 */
import { Button, ConfirmDialog, Slider, Spinner } from "@renderer/components/ui";
import { useFocusOnClose } from "@renderer/lib/hooks/use-focus-on-close";
import { usePending } from "@renderer/lib/requests/use-pending";
import { type TaskHandle, useIsCancelling, useTaskProgress } from "@renderer/lib/tasks/use-task";
import { CLOUD_COST_HINT, textModeCtx } from "@shared/label-terms";
import type { EmbeddingCapability } from "@shared/types";
import { clsx } from "clsx";
import { ChevronDown } from "lucide-react";
import { useState } from "react";
import { describeRun } from "./rules";
import type { useAiRun } from "./use-ai-run";
import type { LabelActions } from "./use-labels";

interface AiPanelToggleProps {
  summary: string;
  isRunning: boolean;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/**
 * The text for a run under way replaces the summary only while the panel is closed. Once open, the
 * panel shows the progress itself, and the spinner stays in both cases.
 */
export function AiPanelToggle({ summary, isRunning, open, onOpenChange }: AiPanelToggleProps) {
  return (
    <Button
      title="教好的标签会被 AI 用来给全库相似图片自动打标"
      aria-expanded={open}
      onClick={() => onOpenChange(!open)}
    >
      {isRunning ? (
        <Spinner className="size-3.5 text-ai" />
      ) : (
        <span aria-hidden className="w-3.5 text-ai">
          ✦
        </span>
      )}
      AI 自动打标
      <span className="text-xs font-normal text-gray-400">{isRunning && !open ? "正在打标…" : summary}</span>
      <ChevronDown className={clsx("size-3.5 transition-transform", open && "rotate-180")} />
    </Button>
  );
}

interface AiPanelProps {
  run: ReturnType<typeof useAiRun>;
  capability?: EmbeddingCapability;
  actions: LabelActions;
}

export function AiPanel({ run, capability, actions }: AiPanelProps) {
  // Read from the task and not kept here, so a panel opened halfway through a run shows it as
  // running.
  const { isRunning } = run.task;
  // A button loses the focus when it is disabled.
  const runButton = useFocusOnClose<HTMLButtonElement>(isRunning);

  return (
    <section aria-label="AI 自动打标" className="card space-y-3 bg-sunken p-4">
      <StrictnessSlider threshold={run.threshold} onChange={run.setThreshold} />
      <div className="flex items-center gap-2">
        <Button
          ref={runButton}
          variant="primary"
          className="min-w-36"
          disabled={isRunning}
          onClick={run.start}
        >
          {isRunning && <Spinner className="size-3.5" />}
          {isRunning ? "AI 打标中…" : "对全库跑 AI 打标"}
        </Button>
        {isRunning ? <RunProgress task={run.task} /> : <ClearAiButton onClear={actions.clearAi} />}
        <p role="status" className="pl-2">
          {run.outcome && describeRun(run.outcome)}
        </p>
      </div>
      <ModelNotes capability={capability} />
    </section>
  );
}

/**
 * Progress and cancelling are looked up by the task's id. Until there is an id the stop button
 * stays disabled, since there is nothing yet to cancel.
 */
function RunProgress({ task }: { task: TaskHandle }) {
  const progress = useTaskProgress(task.taskId);
  const isCancelling = useIsCancelling(task.taskId);
  return (
    <>
      <Button disabled={!task.taskId || isCancelling} onClick={task.cancel}>
        {isCancelling ? "正在停止…" : "停止打标"}
      </Button>
      <p className="pl-2 text-gray-400 tabular-nums">{progress?.message}</p>
    </>
  );
}

function StrictnessSlider({ threshold, onChange }: { threshold: number; onChange: (moved: number) => void }) {
  // The threshold is a fraction and is shown as a whole percent: 0.7 reads 70%. Rounding hides
  // floating-point leftovers, as 0.55 * 100 gives 55.00000000000001.
  const percent = `${Math.round(threshold * 100)}%`;
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-1">
      <Slider
        label="严格程度"
        className="font-medium"
        min={0}
        max={0.9}
        step={0.05}
        value={threshold}
        valueText={percent}
        onChange={onChange}
      />
      <p className="text-xs text-gray-400">
        {"越高 AI 越保守：只在更有把握时才打标（只影响用示例图教的标签）。"}
        {"拿不准就保持默认；打错了到图库把标签移除，AI 会记住不再打错。"}
      </p>
    </div>
  );
}

function ClearAiButton({ onClear }: { onClear: () => Promise<boolean> }) {
  const [isConfirming, setConfirming] = useState(false);
  const clearing = usePending(async () => {
    // The dialog closes only when the clearing reports success. On false it stays open, so the
    // user can try again or cancel.
    if (await onClear()) setConfirming(false);
  });

  return (
    <>
      <Button onClick={() => setConfirming(true)}>清除全部 AI 标签</Button>
      <ConfirmDialog
        open={isConfirming}
        danger
        title="清除全部 AI 标签"
        confirmText={clearing.isPending ? "清除中…" : "清除"}
        onConfirm={clearing.start}
        // Once begun it cannot be called off, and a run must not start in the middle of it.
        onCancel={() => clearing.isPending || setConfirming(false)}
      >
        将删除所有 AI 来源的标签（含采纳的 AI 建议；手动标签保留），AI 也会忘记你纠正过的错误。之后可重新跑 AI
        打标。
      </ConfirmDialog>
    </>
  );
}

function ModelNotes({ capability }: Pick<AiPanelProps, "capability">) {
  const { textAvailable, zhSupported } = textModeCtx(capability);
  const languages = zhSupported ? "当前模型支持中文" : "当前模型只认英文描述";
  // A cloud model is told by the prefix of its id, and the cost hint appears only while such a
  // model is available.
  const isCloud = capability?.available && capability.modelId.startsWith("cloud-");
  return (
    <div className="border-t pt-3 text-xs text-pretty text-gray-400">
      <p>
        {textAvailable
          ? `一句话教法：给标签写一句画面描述，没有示例图也能参与打标（${languages}）。手动贴过 1 张图后自动升级为更准的示例教法。`
          : "「一句话」教法未启用：到「设置 → 智能功能」下载当前档位的「一句话打标」组件，或改用支持中文的云端识别后，标签写一句描述即可在没有示例图时参与打标。"}
      </p>
      {isCloud && <p className="text-warning">{CLOUD_COST_HINT}</p>}
    </div>
  );
}
