import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";
import type { InferenceDevice } from "@shared/types";
import { shell } from "@shell/index";
import type { InferenceSession } from "onnxruntime-node";
import { type ModelOnDevice, openWhenNeeded } from "./known-models";
import { OnnxModel } from "./onnx-model";

type SessionOptions = InferenceSession.SessionOptions;

/** With its memory arena on, the runtime would keep a large model's buffers, gigabytes, between runs. */
const SESSION_OPTS = { interOpNumThreads: 2, intraOpNumThreads: 4, enableCpuMemArena: false };

export async function loadOnCpu(
  modelPath: string,
  options: SessionOptions = SESSION_OPTS,
): Promise<OnnxModel> {
  return (await openWhenNeeded(modelPath, "cpu", () => openOnCpu(modelPath, options))).model;
}

/** Falls back to the processor, with a warning under `logTag`, when no graphics card takes the model. */
export function loadOnDevice(
  modelPath: string,
  wanted: InferenceDevice,
  logTag: string,
): Promise<ModelOnDevice> {
  return openWhenNeeded(modelPath, wanted, () => openOnDevice(modelPath, wanted, logTag));
}

/** For a model that no device takes. The runtime's own words go into the log. */
export function unusableFile(component: string) {
  return (error: unknown): never => {
    logWarn("MAIN", `[onnx] ${component}无法加载: ${errorMessage(error)}`);
    throw new Error(`${component}的文件无法使用，请到「设置 → 智能功能」重新下载`);
  };
}

async function openOnCpu(modelPath: string, options: SessionOptions): Promise<ModelOnDevice> {
  return {
    model: await OnnxModel.load(modelPath, { ...options, executionProviders: ["cpu"] }),
    device: "cpu",
  };
}

async function openOnDevice(
  modelPath: string,
  wanted: InferenceDevice,
  logTag: string,
): Promise<ModelOnDevice> {
  if (wanted === "gpu") {
    let lastFailure = "未知";
    for (const provider of gpuExecutionProviders()) {
      try {
        const executionProviders = [provider, "cpu"];
        return {
          model: await OnnxModel.load(modelPath, { ...SESSION_OPTS, executionProviders }),
          device: "gpu",
        };
      } catch (error) {
        lastFailure = errorMessage(error);
      }
    }
    logWarn("MAIN", `[${logTag}] GPU EP 不可用（${lastFailure}），回退 CPU`);
  }
  return openOnCpu(modelPath, SESSION_OPTS);
}

/** By platform, because the runtime silently drops "dml" outside Windows and would pass for a graphics card. */
export function gpuExecutionProviders(): string[] {
  if (shell.info.platform === "darwin") return [];
  return shell.info.platform === "win32" ? ["dml", "cuda"] : ["cuda"];
}
