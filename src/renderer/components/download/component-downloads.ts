// Each function fetches one local model, puts it into service and gives the sentence that reports this.

import { invoke } from "@renderer/lib/requests/invoke";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { REMOVEBG_BUILTIN_MODELS, SUPERRES_BUILTIN_MODELS } from "@shared/constants";
import type { DownloadKind } from "@shared/ipc";
import type { EmbeddingModelStatus, SettingsPatch } from "@shared/types";

export type ComponentKind = "embedding" | "superres" | "removebg";

const updateSettings = (patch: SettingsPatch) => useSettingsStore.getState().update(patch);

export const COMPONENT_DOWNLOADS: Record<ComponentKind, () => Promise<string>> = {
  embedding: downloadRecognition,
  superres: downloadEnlargement,
  removebg: downloadCutOut,
};

async function downloadRecognition(): Promise<string> {
  const tier = await currentTier();
  if (!tier) throw new Error("未找到可用的识别组件档位");

  const modelId = tier.id;
  if (!tier.visionReady) await invoke("embedding:download-model-file", { modelId, kind: "vision" });
  // The selection succeeds even for a file that does not load.
  const { available, reason } = await invoke("embedding:select-model", { modelId });
  if (!available) throw new Error(reason ?? "识别组件不可用");
  return "识别组件已就绪";
}

async function downloadEnlargement(): Promise<string> {
  const { path } = await invoke("superres:download-model", { modelId: SUPERRES_BUILTIN_MODELS[0].id });
  await INTO_SERVICE.superres(path);
  return "放大组件下载完成";
}

async function downloadCutOut(): Promise<string> {
  const { path } = await invoke("removebg:download-model", { modelId: REMOVEBG_BUILTIN_MODELS[0].id });
  await INTO_SERVICE.removebg(path);
  return "一键抠图组件下载完成";
}

/** What makes a downloaded model the one in use. */
export const INTO_SERVICE: Record<DownloadKind, (path: string) => Promise<void>> = {
  embedding: reloadLocalTier,
  superres: (superresModelPath) => updateSettings({ superresProvider: "local-onnx", superresModelPath }),
  removebg: (removebgModelPath) => updateSettings({ removebgModelPath }),
  segment: async () => {},
};

/** The text tower and its tokenizer, with which a label is given from a one-line description. */
export async function downloadTextFiles(): Promise<string> {
  const tier = await currentTier();
  if (!tier) throw new Error("未找到当前识别组件档位");

  const kinds = [
    ...(tier.tokenizerReady ? [] : (["vocab", "merges"] as const)),
    ...(tier.textReady ? [] : (["text"] as const)),
  ];
  if (kinds.length === 0) return "一句话打标组件已就绪";

  for (const kind of kinds) await invoke("embedding:download-model-file", { modelId: tier.id, kind });
  await reloadLocalTier();
  return "一句话描述已启用（到标签页给标签写一句画面描述即可）";
}

/**
 * New files take effect at the next load, which saving the provider brings about. Selecting the tier again
 * would too, but would drop a hand-picked model file. The tier is asked for anew, because the user may have
 * turned to a cloud service during the download.
 */
export async function reloadLocalTier(): Promise<void> {
  const tier = await currentTier();
  if (tier?.active) await updateSettings({ embeddingProvider: "local-clip-onnx" });
}

/** With a cloud service no tier is active, and the first is the default one. */
async function currentTier(): Promise<EmbeddingModelStatus | undefined> {
  const tiers = await invoke("embedding:models");
  return tiers.find((tier) => tier.active) ?? tiers[0];
}
