// The model's two files. Their presence alone decides whether prints can be picked.

import { rm } from "node:fs/promises";
import { join } from "node:path";
import { firstRegularFile } from "@main/lib/files";
import { logInfo, logWarn } from "@main/services/logger";
import { downloadModelFile, modelFolder, tryOutModel } from "@main/services/model-download";
import { type LoadOutcome, unusableFile } from "@main/services/onnx";
import { SEGMENT_BUILTIN_MODELS, SEGMENT_MODEL_MAX_BYTES } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import type { DownloadedModel } from "@shared/ipc";
import type { SegmentCapability } from "@shared/types";
import { Picker } from "./picker";
import { SamOnnxProvider } from "./sam-provider";

/**
 * The order is that of the downloads, and so of the phases a progress callback sees. Each name is
 * also a key of SEGMENT_BUILTIN_MODELS.
 */
const HALVES = ["encoder", "decoder"] as const;
type Half = (typeof HALVES)[number];

/**
 * Both counts concern the current half alone, so they start over when the decoder follows the
 * encoder.
 */
export type PairProgress = (phase: Half, doneBytes: number, totalBytes: number) => void;

/**
 * Missing files and a failed start do not reject: both resolve to a capability with a reason and
 * without a provider.
 */
export async function loadPair(): Promise<LoadOutcome<Picker, SegmentCapability>> {
  const found = await Promise.all(HALVES.map((half) => firstRegularFile([pathOf(half)])));
  // One half is useless without the other, so a single missing file is enough to ask for the
  // download.
  if (found.includes(null)) return { capability: unavailable("还没有分割模型，请先下载") };

  const provider = newProvider();
  try {
    await provider.init().catch(unusableFile("点选组件"));
  } catch (error) {
    logWarn("MAIN", `[segment] provider 初始化失败: ${errorMessage(error)}`);
    return { capability: unavailable(`模型加载失败：${errorMessage(error)}`) };
  }
  const { id, device } = provider;
  logInfo("MAIN", `[segment] provider 就绪: model=${id} device=${device}`);
  return { provider: new Picker(provider), capability: { available: true, modelId: id, device, reason: "" } };
}

export function unavailable(reason: string): SegmentCapability {
  return { available: false, modelId: "", device: "cpu", reason };
}

/** The files can only be tried out together, and a pair that does not load is removed whole. */
export async function downloadPair(onProgress?: PairProgress): Promise<DownloadedModel> {
  let sizeBytes = 0;
  for (const half of HALVES) {
    const { url, sha256 } = SEGMENT_BUILTIN_MODELS[half];
    const downloaded = await downloadModelFile({
      url,
      destPath: pathOf(half),
      maxBytes: SEGMENT_MODEL_MAX_BYTES,
      sha256,
      onProgress: (done, total) => onProgress?.(half, done, total),
    });
    sizeBytes += downloaded.sizeBytes;
  }

  try {
    await tryOutModel(newProvider(), "[segment] 模型加载验证失败");
  } catch (error) {
    // Settling both removals keeps a failed deletion from replacing the load error, which is the
    // one the caller needs. With the files gone, loadPair asks for a download again and does not
    // retry a broken pair.
    await Promise.allSettled(HALVES.map((half) => rm(pathOf(half), { force: true })));
    throw error;
  }
  // The path is the folder, as no single file stands for the pair, and the size is the sum of both
  // downloads.
  return { path: modelFolder("segment"), sizeBytes };
}

/**
 * The provider returned is not loaded yet: loadPair calls init on it, while downloadPair hands it
 * to tryOutModel.
 */
function newProvider(): SamOnnxProvider {
  return new SamOnnxProvider(pathOf("encoder"), pathOf("decoder"));
}

function pathOf(half: Half): string {
  return join(modelFolder("segment"), SEGMENT_BUILTIN_MODELS[half].file);
}
