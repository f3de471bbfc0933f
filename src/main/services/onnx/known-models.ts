// Opening a model takes seconds and hundreds of megabytes, and most days need few of the models. So a file
// is opened at once only when it is new or changed, to learn whether it works; afterwards at its first run.

import { existsSync } from "node:fs";
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomicallySync } from "@main/lib/files";
import { readStoredFields } from "@main/lib/stored-json";
import type { InferenceDevice } from "@shared/types";
import { shell } from "@shell/index";
import { OnnxModel } from "./onnx-model";

export interface ModelOnDevice {
  model: OnnxModel;
  device: InferenceDevice;
}

/** What the last successful opening of a file showed. */
interface KnownModel extends Pick<OnnxModel, "inputNames" | "outputNames"> {
  stamp: string;
  device: InferenceDevice;
}

export async function openWhenNeeded(
  modelPath: string,
  wanted: InferenceDevice,
  open: () => Promise<ModelOnDevice>,
): Promise<ModelOnDevice> {
  const stamp = await stampOf(modelPath, wanted);
  const openAndNote = async () => {
    // Struck off first: a file that fails, or takes the process down, is judged anew at the next start.
    note(modelPath, undefined);
    const { model, device } = await open();
    note(modelPath, { stamp, device, inputNames: model.inputNames, outputNames: model.outputNames });
    return { model, device };
  };

  const known = readStoredFields(listPath())[modelPath] as KnownModel | undefined;
  if (known?.stamp !== stamp) return openAndNote();
  const model = OnnxModel.deferred(known, async () => {
    // Callers have taken the file's measure by now: another model's vectors would pass for this one's.
    if ((await stampOf(modelPath, wanted)) !== stamp) throw new Error("模型文件已被替换或移走，请重启应用");
    return (await openAndNote()).model;
  });
  return { model, device: known.device };
}

/** A new version of the application may bring another runtime. */
async function stampOf(modelPath: string, wanted: InferenceDevice): Promise<string> {
  const file = await stat(modelPath).catch(() => null);
  return [shell.info.version, wanted, file?.size, file?.mtimeMs].join();
}

function note(modelPath: string, known: KnownModel | undefined): void {
  const models = Object.entries({ ...readStoredFields(listPath()), [modelPath]: known });
  const present = models.filter(([path]) => existsSync(path));
  try {
    writeFileAtomicallySync(listPath(), JSON.stringify(Object.fromEntries(present)));
  } catch {
    // The model is merely opened at the next start again.
  }
}

function listPath(): string {
  return join(shell.info.userDataDir, "known-models.json");
}
