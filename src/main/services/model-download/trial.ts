import { describeError, logWarn } from "@main/services/logger";

interface LoadableModel {
  init(): Promise<void>;
  dispose(): Promise<void>;
}

/** Proves that downloaded files load. A failure is logged with its stack after `warning`. */
export async function tryOutModel(model: LoadableModel, warning: string): Promise<void> {
  try {
    await model.init();
  } catch (error) {
    const { message, stack = "" } = describeError(error);
    logWarn("MAIN", `${warning}: ${message}\n${stack}`);
    throw new Error("下载的模型无法加载（可能不完整或格式不兼容），请重新下载");
  } finally {
    await model.dispose();
  }
}
