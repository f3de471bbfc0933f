import { logInfo } from "@main/services/logger";
import { ModelHolder } from "@main/services/onnx";
import type { DownloadedModel } from "@shared/ipc";
import { limitConcurrency } from "@shared/limit-concurrency";
import type { PixelSize, SegmentCapability } from "@shared/types";
import { downloadPair, loadPair, type PairProgress, unavailable } from "./model-pair";
import type { Picker } from "./picker";
import type { SegmentRegionResult } from "./region";
import type { SamPoint } from "./sam-provider";

/** Finds the print under a click on a board's proxy. */
export class SegmentService extends ModelHolder<Picker, SegmentCapability> {
  /** Picks build on each other, and the page does not wait for a reset: both keep the order of their asking. */
  private readonly inOrder = limitConcurrency(1);

  constructor() {
    super(loadPair, unavailable("未初始化"));
  }

  async downloadModel(onProgress?: PairProgress): Promise<DownloadedModel> {
    const installed = await downloadPair(onProgress);
    await this.reload();
    logInfo("MAIN", `[segment] 模型安装完成: ${installed.path} (${installed.sizeBytes} 字节)`);
    return installed;
  }

  /** The points add to those given before for the same proxy. Only the target's proportions count. */
  segmentRegion(
    proxyPath: string,
    strokePoints: readonly SamPoint[],
    target: PixelSize,
  ): Promise<SegmentRegionResult> {
    return this.withPicker((picker) => picker.pick(proxyPath, strokePoints, target));
  }

  async resetPick(): Promise<void> {
    // Without a model there is nothing to forget.
    await this.withPicker(async (picker) => picker.forgetClicks()).catch(() => {});
  }

  private withPicker<T>(work: (picker: Picker) => Promise<T>): Promise<T> {
    return this.inOrder(() =>
      this.use(
        work,
        ({ reason }) => `分割模型不可用：${reason || "请先到「设置 → 智能功能 → 印花点选分割」下载"}`,
      ),
    );
  }
}

export const segmentService = new SegmentService();
