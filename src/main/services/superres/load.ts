import { join } from "node:path";
import { logInfo, logWarn } from "@main/services/logger";
import { findChosenModel, modelFolder } from "@main/services/model-download";
import { type LoadOutcome, unusableFile } from "@main/services/onnx";
import { settingsService } from "@main/services/settings";
import { SUPERRES_BUILTIN_MODELS, type SuperResModelSpec } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import type { AppSettings, SuperResCapability, SuperResCloudProvider, SuperResScale } from "@shared/types";
import { CloudSuperResProvider } from "./cloud/cloud-provider";
import { RealEsrganOnnxProvider } from "./local/onnx-provider";
import type { SuperResProvider } from "./provider";

type Outcome = LoadOutcome<SuperResProvider, SuperResCapability>;

/** The provider that the settings choose, or the reason why there is none. */
export async function loadSelectedProvider(): Promise<Outcome> {
  try {
    const settings = settingsService.getAll();
    const type = settings.superresProvider || "local-onnx";
    return await (type === "local-onnx" ? loadLocal(settings) : loadCloud(type, settings));
  } catch (error) {
    const reason = `放大模型加载失败：${errorMessage(error)}`;
    logWarn("MAIN", `[superres] ${reason}`);
    return { capability: unavailable(reason) };
  }
}

export function unavailable(reason: string): SuperResCapability {
  return {
    available: false,
    modelId: "",
    scales: [],
    maxInputEdge: 0,
    minInputEdge: 0,
    device: "cpu",
    reason,
  };
}

export function builtinModelPath({ id }: SuperResModelSpec): string {
  return join(modelFolder("superres"), `${id}.onnx`);
}

/** A file of the user's own tells its factor only by its name, or that of its folder. */
export function detectNativeScale(modelPath: string): SuperResScale {
  const path = modelPath.toLowerCase();
  const builtin = SUPERRES_BUILTIN_MODELS.find(({ id }) => fileNameOf(path) === `${id}.onnx`);
  if (builtin) return builtin.nativeScale;
  if (/\bx2\b|x2plus|_2x/.test(path)) return 2;
  return /\bx3\b|_3x/.test(path) ? 3 : 4;
}

async function loadLocal({ superresModelPath, superresDevice }: AppSettings): Promise<Outcome> {
  const path = await findChosenModel(superresModelPath, builtinModelPath(SUPERRES_BUILTIN_MODELS[0]));
  if (!path) return { capability: unavailable("还没有放大组件，请先到「设置 → 智能功能 → 高清放大」下载") };

  const nativeScale = detectNativeScale(path);
  const provider = new RealEsrganOnnxProvider(path, nativeScale, superresDevice);
  await provider.init().catch(unusableFile("放大组件"));
  logInfo("MAIN", `[superres] 本地模型加载成功：${provider.id}（${provider.device}，原生 ${nativeScale}×）`);
  return loaded(provider, path);
}

async function loadCloud(type: SuperResCloudProvider, settings: AppSettings): Promise<Outcome> {
  const { apiKey = "", apiSecret, apiEndpoint, modelName } = settings.superresCloudConfigs[type] ?? {};
  const provider = new CloudSuperResProvider({
    provider: type,
    apiKey,
    apiSecret,
    endpoint: apiEndpoint,
    modelName,
  });
  await provider.init();
  logInfo("MAIN", `[superres] 云端 provider 加载成功：${provider.id}`);
  return loaded(provider);
}

function loaded(provider: SuperResProvider, modelPath?: string): Outcome {
  const { id, scales, maxInputEdge, minInputEdge, device } = provider;
  return {
    provider,
    capability: { available: true, modelId: id, modelPath, scales, maxInputEdge, minInputEdge, device },
  };
}
