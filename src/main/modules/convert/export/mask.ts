import { type Raster, toRaster } from "@main/lib/raster";
import { drawSvg, sharp } from "@main/lib/sharp";
import { shapeOutlinePath } from "@shared/clip-shape";
import { AppError } from "@shared/errors";
import type { BoardClipShape, PixelSize } from "@shared/types";
import type { Sharp } from "sharp";
import { clipTemplateRepository } from "../repository";

/** Of exactly the canvas's size: opaque inside the shape, transparent around it. */
export function maskOf(shape: BoardClipShape, canvas: PixelSize): Promise<Raster> {
  return shape.kind === "custom" ? templateMask(shape.templateId, canvas) : drawnMask(shape, canvas);
}

export function cutOut(picture: Sharp, { data, ...raw }: Raster): Sharp {
  const input = Buffer.from(data.buffer, data.byteOffset, data.byteLength);
  return picture.composite([{ input, raw, blend: "dest-in", limitInputPixels: false }]);
}

async function drawnMask(shape: BoardClipShape, { width, height }: PixelSize): Promise<Raster> {
  const outline = shapeOutlinePath(shape, width, height);
  // An empty mask would pass for a successful export of a blank file.
  if (!outline) throw new AppError("E_PARAM", "无法识别画板的裁切形状，请重新选择形状");
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><path d="${outline}" fill="#fff"/></svg>`;
  return toRaster(drawSvg(svg, { limitInputPixels: false }));
}

async function templateMask(templateId: number, canvas: PixelSize): Promise<Raster> {
  const template = clipTemplateRepository.get(templateId);
  if (!template) {
    throw new AppError("E_TEMPLATE_NOT_FOUND", "所选异形裁切模板不存在或已被删除，请重新选择形状");
  }
  assertFits(template, canvas);

  const mask = await toRaster(sharp(template.maskPath).ensureAlpha()).catch(() => {
    throw new AppError("E_TEMPLATE_NOT_FOUND", `异形裁切模板文件缺失：${template.name}`);
  });
  // The file may have been exchanged by hand.
  assertFits(mask, canvas);
  return mask;
}

/** A mask is never stretched to fit: the cut would no longer be the product's. */
function assertFits({ width, height }: PixelSize, canvas: PixelSize): void {
  if (width === canvas.width && height === canvas.height) return;
  throw new AppError(
    "E_TEMPLATE_SIZE_MISMATCH",
    `异形裁切模板尺寸 ${width}×${height} 与画布 ${canvas.width}×${canvas.height} 不一致，请在画板形状面板重新选择匹配的模板`,
  );
}
