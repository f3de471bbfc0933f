/*
 * Manages the recognition models on this computer: downloading their files, switching between
 * tiers and recognising the library again afterwards. The tier list comes from a query, the
 * running download from a shared store, and one task handle covers both ways of starting a
 * rebuild. A switch goes from the card to a dialog, then into that task; its progress is shown
 * while it runs and its outcome when it ends. The outcome is cleared before each new start, so an
 * old result does not stand beside new progress.
 */
import { DownloadProgressBar, type RunningDownload, useDownloadStore } from "@renderer/components/download";
import { Badge, Button, ConfirmDialog, Notice, ProgressBar } from "@renderer/components/ui";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { type TaskHandle, useIsCancelling, useTask, useTaskProgress } from "@renderer/lib/tasks/use-task";
import { useCapabilityStore } from "@renderer/stores/capability-store";
import { useIsPartnerMachine } from "@renderer/stores/remote-store";
import { DEFAULT_EMBEDDING_MODEL_ID } from "@shared/constants";
import type { EmbeddingModelStatus as Tier } from "@shared/types";
import { clsx } from "clsx";
import { useState } from "react";
import { pickModelFile } from "../actions";
import { Hint, Section } from "../layout";
import { AssetBadge, InfoTip } from "../widgets";
import { downloadAll, missingFiles, type RebuildOutcome, rebuildStatusText, switchTier } from "./local-tiers";

const listTiers = () => invoke("embedding:models");

export function LocalModelsSection() {
  const capabilities = useCapabilityStore((state) => state.status);
  const download = useDownloadStore((downloads) => downloads.embedding);
  // The fixed word keeps the list from being asked for again at each step of progress. The
  // revision changes when a download starts, when it ends and when the capabilities change, which
  // is when file states may differ.
  const { data: tiers = [] } = useQuery(listTiers, { revision: download ? "downloading" : capabilities });
  // The tier waiting for confirmation. Null keeps the dialog unmounted.
  const [switchTarget, setSwitchTarget] = useState<Tier | null>(null);
  const [outcome, setOutcome] = useState<RebuildOutcome | null>(null);
  // The handle is shared by switching and by continuing, so either one disables the switch buttons
  // and fills the same progress notice.
  const rebuild = useTask<{ rebuilt?: number; failed?: number }>("rebuild-vectors", { onEnded: setOutcome });
  // Stays empty when no tier has built-in vision files, and also while the list has not loaded.
  const shippedNote = tiers.some((tier) => tier.builtinVision)
    ? "省电档的识别组件随安装包自带、无需下载；均衡档需手动下载。"
    : "";

  function confirmSwitch(tier: Tier): void {
    setSwitchTarget(null);
    setOutcome(null);
    void rebuild.start(() => switchTier(tier));
  }

  // Continues the rebuild without switching, because a stopped or failed run does not need its
  // tier chosen again.
  function goOn(): void {
    setOutcome(null);
    void rebuild.start(() => invoke("embedding:rebuild-vectors"));
  }

  return (
    <Section
      title="识别强度（本机模型档位）"
      aside={
        <InfoTip
          text={`两档组件在 macOS 和 Windows 上通用，下载一次即可离线使用。${shippedNote}切换档位后，软件会在后台把全图库重新识别一遍（大图库耗时较长，可随时取消）。`}
        />
      }
    >
      <Hint>
        {
          "不确定选哪档就保持「省电档」。下方「一句话打标」是可选项：给标签写一句英文描述（如 a photo of a striped pattern），"
        }
        {"没有示例图也能自动识别归类；「一键下载所需文件」会连它一起下载。"}
      </Hint>
      {tiers.map((tier) => (
        <TierCard
          key={tier.id}
          tier={tier}
          download={download}
          isRebuilding={rebuild.isRunning}
          onSwitch={() => setSwitchTarget(tier)}
        />
      ))}
      <RebuildProgress task={rebuild} />
      {outcome && <RebuildResult outcome={outcome} onGoOn={goOn} onClose={() => setOutcome(null)} />}
      <Button variant="link" className="self-start text-xs" onClick={pickVisionFile}>
        高级：手动指定识别组件文件（.onnx）
      </Button>
      {switchTarget && (
        <SwitchDialog
          tier={switchTarget}
          onConfirm={() => confirmSwitch(switchTarget)}
          onCancel={() => setSwitchTarget(null)}
        />
      )}
    </Section>
  );
}

function pickVisionFile(): Promise<boolean> {
  // The three settings are returned together: a hand-picked file goes with the local provider and
  // the default model ID, whichever tier or cloud service was in use before.
  return pickModelFile(
    "embedding:pick-model-file",
    (path) => ({
      embeddingProvider: "local-clip-onnx",
      embeddingModelId: DEFAULT_EMBEDDING_MODEL_ID,
      embeddingModelPath: path,
    }),
    "已选择本机识别组件文件",
  );
}

interface TierCardProps {
  tier: Tier;
  /** Of any tier. */
  download?: RunningDownload;
  /**
   * Blocks switching but not downloading, since the download button does not look at it.
   */
  isRebuilding: boolean;
  onSwitch: () => void;
}

function TierCard({ tier, download, isRebuilding, onSwitch }: TierCardProps) {
  const isPartner = useIsPartnerMachine();
  // Null when the running download is not for this tier. The buttons are still disabled then,
  // because they test for any download at all.
  const busyLabel = localModelBusyLabel(download, tier);
  // Nothing missing turns the download button into a disabled note that the files are ready.
  const isComplete = missingFiles(tier).length === 0;
  const idleLabel = isComplete ? "文件已全部就绪" : "一键下载所需文件";

  // The disabled fieldset takes every button inside it out of use on a partner machine, whatever
  // their own conditions say. Switching needs the vision files alone; the text files are optional,
  // and the badge for them needs both the text model and the tokenizer.
  return (
    <section
      aria-label={tier.label}
      className={clsx("card flex flex-col gap-2 p-3", tier.active && "border-accent")}
    >
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="font-medium">{tier.label}</h3>
        {tier.active && <Badge tone="accent">当前使用</Badge>}
        <span className="ml-auto flex gap-1">
          <AssetBadge required label="识别组件" ready={tier.visionReady} />
          <AssetBadge label="一句话打标（可选）" ready={tier.textReady && tier.tokenizerReady} />
        </span>
      </div>
      <p className="text-xs text-gray-400">{tier.description}</p>
      <fieldset
        disabled={isPartner}
        title={isPartner ? "请先断开与主机的连接" : undefined}
        className="flex items-center gap-2"
      >
        <Button size="sm" disabled={!!download || isComplete} onClick={() => downloadAll(tier)}>
          {busyLabel ?? idleLabel}
        </Button>
        {!tier.active && (
          <Button
            size="sm"
            title={tier.visionReady ? undefined : "请先下载识别组件"}
            disabled={!!download || !tier.visionReady || isRebuilding}
            onClick={onSwitch}
          >
            切换到此档位
          </Button>
        )}
        {busyLabel && <DownloadProgressBar progress={download?.progress ?? null} />}
      </fieldset>
    </section>
  );
}

/** A download that another page began names no file, and is the active tier's. */
function localModelBusyLabel(download: RunningDownload | undefined, tier: Tier): string | null {
  if (!download) return null;
  if (!download.file) return tier.active ? "下载中…" : null;
  // Matched by model ID, so with two tiers on screen the file name and the progress bar appear on
  // the card being downloaded and not on the other.
  return download.file.modelId === tier.id ? `下载中：${download.file.label}…` : null;
}

function RebuildProgress({ task }: { task: TaskHandle }) {
  const progress = useTaskProgress(task.taskId);
  const isCancelling = useIsCancelling(task.taskId);
  // Without progress for the task there is nothing to draw, so the notice appears and goes by
  // itself.
  if (!progress) return null;
  const { done, total, message } = progress;
  const cancel = (
    <Button size="sm" disabled={isCancelling} onClick={task.cancel}>
      {isCancelling ? "正在取消…" : "取消识别"}
    </Button>
  );
  // With 30 of 120 done the bar stands at 25 percent. Before a total is known it shows a fixed 10,
  // which also avoids dividing by zero.
  return (
    <Notice tone="info" action={cancel}>
      <p className="mb-1">{`图库重新识别：${message || "进行中…"}`}</p>
      <ProgressBar label="图库重新识别" percent={total > 0 ? (done / total) * 100 : 10} />
    </Notice>
  );
}

/**
 * Needs an entry for each status a task can end with, as the result notice looks its tone up here.
 */
const OUTCOME_TONES = {
  finished: "success",
  failed: "danger",
  cancelled: "neutral",
} as const;

interface RebuildResultProps {
  outcome: RebuildOutcome;
  onGoOn: () => void;
  onClose: () => void;
}

function RebuildResult({ outcome, onGoOn, onClose }: RebuildResultProps) {
  // A run can finish and still have pictures that failed; it then turns from green to a warning. A
  // missing count is treated like 0.
  const hasFailures = outcome.status === "finished" && !!outcome.result?.failed;
  // Continuing is offered after a failed or cancelled run. A finished one can just be closed, even
  // if some pictures failed.
  const actions = (
    <div className="flex gap-2">
      {outcome.status !== "finished" && (
        <Button size="sm" onClick={onGoOn}>
          继续识别
        </Button>
      )}
      <Button size="sm" onClick={onClose}>
        关闭
      </Button>
    </div>
  );
  return (
    <Notice
      tone={hasFailures ? "warning" : OUTCOME_TONES[outcome.status]}
      action={actions}
    >{`图库重新识别：${rebuildStatusText(outcome)}`}</Notice>
  );
}

/**
 * Mounted only while a tier is waiting, so it is open from the start and the two answers are
 * passed straight through. The hint on one-sentence tagging appears if either of its two files is
 * missing.
 */
function SwitchDialog({ tier, ...answers }: { tier: Tier; onConfirm: () => void; onCancel: () => void }) {
  return (
    <ConfirmDialog open title="切换识别强度" confirmText="切换并重新识别全图库" {...answers}>
      <p>{`将切换到「${tier.label}」，并在后台把全图库用新组件重新识别一遍（图库越大耗时越长，期间建议暂停使用去重和 AI 打标）。`}</p>
      <p className="mt-2 text-warning">
        {"重要：已有的 AI 标签是用旧组件的识别结果打的。重新识别完成后，"}
        {"请到「标签管理 → AI 自动打标」执行一次「清除全部 AI 标签」后重打，避免新旧标签混用。"}
      </p>
      {!(tier.textReady && tier.tokenizerReady) && (
        <Hint className="mt-2">
          该档位的「一句话打标」组件尚未下载，切换后该功能暂不可用（普通 AI 打标不受影响，之后可随时补下载）。
        </Hint>
      )}
    </ConfirmDialog>
  );
}
