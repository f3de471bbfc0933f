// The board's export without a board: a centred crop that covers the target. It is no task, and works
// beside the lane.

import { sharp } from "@main/lib/sharp";
import { OutputFolder, readInput } from "@main/modules/batch";
import { compressPicture, encodePicture, upscalePicture } from "@main/modules/convert";
import { galleryRepository } from "@main/modules/gallery";
import { logWarn } from "@main/services/logger";
import { superResService } from "@main/services/superres";
import { runWithSignal } from "@main/services/task";
import { errorMessage } from "@shared/errors";
import { outputStem } from "@shared/output-names";
import type { ConvertNodeConfig, PixelSize, SuperResScale } from "@shared/types";
import type { Sharp } from "sharp";
import { type NodeAdapter, requireImages } from "./adapter";

/**
 * Converts the images one by one. A failed image is logged and left behind while the rest go on.
 */
export const convertAdapter: NodeAdapter = {
  async run(context) {
    const { outputDir, config, leftBehind, signal } = context;
    const { format = "png", filenameTemplate = "{name}" }: ConvertNodeConfig = config;
    const files = await requireImages(context);
    // Found before the folder is opened, so a missing size fails once for the node and not once
    // per image.
    const target = targetSizeOf(config);
    const folder = await OutputFolder.open(outputDir, []);

    let failures = 0;
    for (const [index, { path, filename }] of files.entries()) {
      // Outside the try, so a cancellation seen between two images ends the loop and is not
      // counted as a failed image.
      signal.throwIfAborted();
      try {
        const bytes = await runWithSignal(signal, () => convertImage(path, target, config));
        const stem = outputStem(filenameTemplate, { filename, index });
        await folder.write(folder.claim(stem, format === "png" ? ".png" : ".jpg"), bytes);
      } catch (error) {
        failures++;
        leftBehind.set(filename, errorMessage(error));
        logWarn("MAIN", `[workflow:convert] 导出失败 ${filename}: ${errorMessage(error)}`);
      }
    }
    // One success is enough: of 3 images, 2 may fail, but 3 failures fail the node.
    if (failures === files.length) throw new Error(`全部 ${failures} 张导出失败`);
  },
};

function targetSizeOf({ customTarget, storeId, categoryId }: ConvertNodeConfig): PixelSize {
  if (customTarget) return customTarget;
  if (!storeId || !categoryId) throw new Error("convert 节点需要配置 storeId/categoryId 或 customTarget");
  const preset = galleryRepository.getSize(storeId, categoryId);
  if (!preset) throw new Error("目标店铺×品类尚未配置尺寸");
  return preset;
}

/**
 * Compression comes last because its limit applies to the finished bytes, and upscaling would
 * change them again.
 */
async function convertImage(path: string, target: PixelSize, config: ConvertNodeConfig): Promise<Buffer> {
  const { format = "png", jpgQuality = 90, superRes, compress } = config;
  const encoding = { format, jpgQuality };
  const source = await readInput(path);
  let bytes = await encodePicture(await cropToCover(source, target), source, encoding);
  if (superRes) {
    assertCanUpscale(superRes.scale);
    bytes = await upscalePicture(bytes, superRes, encoding);
  }
  return compress ? compressPicture(bytes, compress, encoding) : bytes;
}

/**
 * For 80x20 and a target of 40x40 the factor is 2, the scaled picture 160x40, and the crop starts
 * at x 60.
 */
async function cropToCover(bytes: Buffer, { width, height }: PixelSize): Promise<Sharp> {
  if (![width, height].every((side) => Number.isInteger(side) && side > 0))
    throw new Error("目标宽高必须是正整数");
  const upright = (await sharp(bytes).metadata()).autoOrient;
  if (!upright.width || !upright.height) throw new Error("无法读取图片尺寸");

  // The larger ratio makes both sides reach the target. The smaller one, 0.5 here, would give
  // 40x10 and leave nothing to extract 40 rows from.
  const factor = Math.max(width / upright.width, height / upright.height);
  const scaled = { width: Math.round(upright.width * factor), height: Math.round(upright.height * factor) };
  const left = Math.round((scaled.width - width) / 2);
  const top = Math.round((scaled.height - height) / 2);
  // The box was worked out on the upright size, so the pixels have to be turned as well. "fill"
  // takes the rounded sides exactly as given.
  return sharp(bytes)
    .autoOrient()
    .resize({ ...scaled, fit: "fill" })
    .extract({ left, top, width, height });
}

/**
 * Called for each image that is to be upscaled, so an unfit model shows up as a failure of the
 * images.
 */
function assertCanUpscale(scale: SuperResScale): void {
  const { available, reason, scales } = superResService.getCapability();
  if (!available) throw new Error(`放大模型不可用：${reason || "请先在设置中配置"}`);
  if (!scales.includes(scale)) throw new Error(`当前放大模型不支持 ${scale}×`);
}
