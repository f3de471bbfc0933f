import { reloadLocalTier, trackDownload } from "@renderer/components/download";
import { formatCount } from "@renderer/lib/format/count";
import { invoke } from "@renderer/lib/requests/invoke";
import type { TaskOutcome } from "@renderer/lib/tasks/follow-task";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { EmbeddingModelStatus as Tier } from "@shared/types";

export type RebuildOutcome = TaskOutcome<{ rebuilt?: number; failed?: number } | undefined>;

const FILES = [
  { kind: "vision", label: "识别组件", ready: "visionReady" },
  { kind: "vocab", label: "一句话打标", ready: "tokenizerReady" },
  { kind: "merges", label: "一句话打标", ready: "tokenizerReady" },
  { kind: "text", label: "一句话打标", ready: "textReady" },
] as const;

export function missingFiles(tier: Tier) {
  return FILES.filter(({ ready }) => !tier[ready]);
}

export function downloadAll(tier: Tier): Promise<void> {
  const modelId = tier.id;
  return trackDownload("embedding", async (beginFile) => {
    try {
      for (const { kind, label } of missingFiles(tier)) {
        beginFile({ modelId, label });
        await invoke("embedding:download-model-file", { modelId, kind });
      }
      // The tier in use has no button that would load its new files.
      if (tier.active) await reloadLocalTier();
      toastSuccess(`「${tier.label}」所需文件下载完成`);
    } catch (error) {
      toastError(`下载失败：${errorMessage(error)}`);
    }
  });
}

/** Answers the rebuild that the switch has set off, if any. */
export async function switchTier({ id, label }: Tier): Promise<{ taskId: string } | null> {
  const { available, reason } = await invoke("embedding:select-model", { modelId: id });
  if (!available) throw new Error(reason ?? "识别组件不可用");

  const { rebuildTaskId, stale } = await invoke("embedding:vector-status");
  const withoutRebuild = stale ? "，稍后会重新识别全图库" : "，图库无需重新识别";
  toastSuccess(`已切换到「${label}」${rebuildTaskId ? "，正在后台重新识别全图库…" : withoutRebuild}`);
  return rebuildTaskId ? { taskId: rebuildTaskId } : null;
}

export function rebuildStatusText(outcome: RebuildOutcome): string {
  if (outcome.status === "failed") return `失败：${outcome.error || "未知错误"}`;
  if (outcome.status !== "finished") return "已取消，全部识别完之前不能以图搜图。下次打开软件时会自动继续";
  const { rebuilt = 0, failed = 0 } = outcome.result ?? {};
  const failures = failed > 0 ? `，${failed} 张失败` : "";
  return `完成（${formatCount(rebuilt)} 张已重新识别${failures}）。建议到标签页「清除全部 AI 标签」后重打`;
}
