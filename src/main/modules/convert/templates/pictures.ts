// A template is transparent where the product is and coloured around it. Only its alpha matters.

import { openOwnPicture, openRaster, type Raster, toRaster } from "@main/lib/raster";
import { sharp } from "@main/lib/sharp";
import { TimeSlice } from "@main/lib/time-slice";
import type { AutoAlignTarget } from "@shared/auto-align";
import { CLIP_TEMPLATE_DIM_OPACITY } from "@shared/constants";
import { AppError } from "@shared/errors";
import type { PixelSize } from "@shared/types";
import type { TemplateSource } from "./source";
import { drawUploadedSvg } from "./svg";

const OVERLAY_ALPHA = Math.round(CLIP_TEMPLATE_DIM_OPACITY * 255);

/** The template with an alpha channel, at exactly the preset's size. */
export async function normalize({ bytes, extension }: TemplateSource, size: PixelSize): Promise<Raster> {
  if (extension === "svg") return toRaster(openOwnPicture(await drawUploadedSvg(bytes, size)).ensureAlpha());

  // Never resampled: that would feather the cut.
  const { width, height } = await sharp(bytes).metadata();
  if (width !== size.width || height !== size.height) {
    throw new AppError(
      "E_TEMPLATE_SIZE_MISMATCH",
      `模板尺寸与品类预设不一致：期望 ${size.width}×${size.height}，实际 ${width}×${height}。请按预设尺寸导出模板后重试`,
    );
  }
  return toRaster(sharp(bytes).ensureAlpha());
}

export async function assertHasAlpha(template: Raster): Promise<void> {
  const alpha = await openRaster(template).extractChannel("alpha").raw().toBuffer();
  const isUniform = alpha.subarray(1).equals(alpha.subarray(0, -1));
  if (isUniform && alpha[0] === 0) {
    throw new AppError("E_TEMPLATE_NO_ALPHA", "模板整幅透明：未检测到需要保留的形状，请检查模板");
  }
  if (isUniform && alpha[0] === 255) {
    throw new AppError(
      "E_TEMPLATE_NO_ALPHA",
      "模板不含透明区域：请上传「中间形状透明、周围有颜色」的 PNG/SVG 模板",
    );
  }
}

/** A white PNG that is as opaque as the template is transparent. */
export function buildMask(template: Raster): Promise<Buffer> {
  return openRaster(template).linear([0, 0, 0, -1], [255, 255, 255, 255]).png().toBuffer();
}

/** A black PNG that dims what lies around the shape. */
export function buildOverlay(template: Raster): Promise<Buffer> {
  // libvips cuts fractions off; the added half makes that a rounding.
  return openRaster(template)
    .linear([0, 0, 0, OVERLAY_ALPHA / 255], [0, 0, 0, 0.5])
    .png()
    .toBuffer();
}

/** The box around all pixels that are not fully transparent; null when there are none. */
export async function opaqueBox(path: string): Promise<AutoAlignTarget | null> {
  const { data, width, height } = await toRaster(sharp(path).extractChannel("alpha"));
  let [left, top, right, bottom] = [width, height, -1, -1];
  const slice = new TimeSlice();
  for (let y = 0; y < height; y++) {
    const row = data.subarray(y * width, (y + 1) * width);
    const first = row.findIndex((alpha) => alpha > 0);
    if (first >= 0) {
      left = Math.min(left, first);
      right = Math.max(
        right,
        row.findLastIndex((alpha) => alpha > 0),
      );
      top = Math.min(top, y);
      bottom = y;
    }
    await slice.yieldIfSpent();
  }
  return bottom < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}
