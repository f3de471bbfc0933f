/*
 * Turns the settings into a background-removal model that is ready to run, or into a reason that
 * can be shown to the user. `loadSelectedModel` finds the file, wraps it in a provider and
 * initialises that before handing it out. Either outcome carries a capability, and a provider
 * comes only with an available one.
 */
import { join } from "node:path";
import { logInfo, logWarn } from "@main/services/logger";
import { findChosenModel, modelFolder } from "@main/services/model-download";
import { type LoadOutcome, unusableFile } from "@main/services/onnx";
import { settingsService } from "@main/services/settings";
import { REMOVEBG_BUILTIN_MODELS, type RemoveBgModelSpec } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { RemoveBgCapability } from "@shared/types";
import { U2NetOnnxProvider } from "./onnx-provider";

/** The model that the settings name, else the default one if it was downloaded, or why there is none. */
export async function loadSelectedModel(): Promise<LoadOutcome<U2NetOnnxProvider, RemoveBgCapability>> {
  // The settings and the search for the file are inside as well, so their errors also become a
  // reason and not a rejection.
  try {
    const { removebgModelPath } = settingsService.getAll();
    const path = await findChosenModel(removebgModelPath, builtinModelPath(REMOVEBG_BUILTIN_MODELS[0]));
    if (!path) return { capability: unavailable("还没有抠图组件，请先到「设置 → 智能功能 → 一键抠图」下载") };

    // The spec is found by its id anywhere in the path, folders included. A file of the user's own
    // may match none, and the provider then gets undefined.
    const provider = new U2NetOnnxProvider(
      path,
      REMOVEBG_BUILTIN_MODELS.find(({ id }) => path.includes(id)),
    );
    await provider.init().catch(unusableFile("抠图组件"));
    const { id, device } = provider;
    logInfo("MAIN", `[removebg] provider 就绪: model=${id} device=${device}`);
    return { provider, capability: { available: true, modelId: id, modelPath: path, device, reason: "" } };
  } catch (error) {
    logWarn("MAIN", `[removebg] provider 初始化失败: ${errorMessage(error)}`);
    return { capability: unavailable(`模型加载失败：${errorMessage(error)}`) };
  }
}

/**
 * The type wants a device even without a model, so "cpu" says nothing about the machine here.
 */
export function unavailable(reason: string): RemoveBgCapability {
  return { available: false, modelId: "", device: "cpu", reason };
}

/**
 * The id must stay in the file name, as `loadSelectedModel` recognises the model by it.
 */
export function builtinModelPath({ id }: RemoveBgModelSpec): string {
  return join(modelFolder("removebg"), `${id}.onnx`);
}
