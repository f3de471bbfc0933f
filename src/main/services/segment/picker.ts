import { stat } from "node:fs/promises";
import { readPictureFile } from "@main/lib/picture-file";
import { sharp } from "@main/lib/sharp";
import type { OnnxTensor } from "@main/services/onnx";
import type { PixelSize } from "@shared/types";
import { findPrint, type SegmentRegionResult } from "./region";
import type { SamOnnxProvider, SamPoint } from "./sam-provider";

const MAX_PICK_POINTS = 48;

/** The clicks on one picture so far, each of which refines the mask of those before. */
interface PickSession {
  proxyPath: string;
  points: SamPoint[];
  lowRes?: Float32Array;
}

/** A loaded model with what it remembers between clicks, so that a reload forgets all of it. */
export class Picker {
  private encoded: { key: string; embedding: OnnxTensor } | null = null;
  private session: PickSession | null = null;

  constructor(private readonly provider: SamOnnxProvider) {}

  /** One at a time. A pick that fails leaves the session as it was. */
  async pick(
    proxyPath: string,
    newPoints: readonly SamPoint[],
    target: PixelSize,
  ): Promise<SegmentRegionResult> {
    if (newPoints.length === 0) throw new Error("空标记笔迹");
    const { autoOrient: size } = await sharp(proxyPath).metadata();
    if (!(size.width > 0 && size.height > 0)) throw new Error(`无法读取代理图尺寸：${proxyPath}`);
    const embedding = await this.embeddingOf(proxyPath);

    const before = this.session?.proxyPath === proxyPath ? this.session : null;
    const points = [...(before?.points ?? []), ...newPoints];
    if (points.length > MAX_PICK_POINTS) {
      throw new Error(`标记点数已达上限（${MAX_PICK_POINTS}）：请点「退出点选」后重新开始`);
    }
    const decoded = await this.provider.decode(embedding, points, size, before?.lowRes);
    this.session = {
      proxyPath,
      points,
      lowRes: decoded.lowResMask.length > 0 ? decoded.lowResMask : before?.lowRes,
    };
    return findPrint(decoded, size, target);
  }

  forgetClicks(): void {
    this.session = null;
  }

  dispose(): Promise<void> {
    return this.provider.dispose();
  }

  private async embeddingOf(path: string): Promise<OnnxTensor> {
    const { size, mtimeMs } = await stat(path);
    const key = `${path}|${size}|${Math.round(mtimeMs)}`;
    if (this.encoded?.key !== key) {
      this.encoded = { key, embedding: await this.provider.encode(await readPictureFile(path)) };
    }
    return this.encoded.embedding;
  }
}
