import { rm } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { writeFileAtomically } from "@main/lib/files";
import { galleryRepository } from "@main/modules/gallery";
import { isReallyInside } from "@main/services/lan-path-guard";
import { libraryService } from "@main/services/library";
import type { AutoAlignTarget } from "@shared/auto-align";
import { CLIP_TEMPLATE_DIR_NAME } from "@shared/constants";
import { AppError } from "@shared/errors";
import type { ClipTemplate, ConvertTemplateUploadParams, PixelSize } from "@shared/types";
import { uniqueName } from "../ids";
import { clipTemplateRepository } from "../repository";
import { assertHasAlpha, buildMask, buildOverlay, normalize, opaqueBox } from "./pictures";
import { readTemplateSource } from "./source";

/** The outlines of products that are not rectangles, each for one store × category and its preset size. */
class ClipTemplateService {
  list(storeId: number, categoryId: number): ClipTemplate[] {
    return clipTemplateRepository.listByScope(storeId, categoryId);
  }

  /** Mask and overlay are derived here, once, so that neither the board nor the export has to. */
  async upload(params: ConvertTemplateUploadParams): Promise<ClipTemplate> {
    const { storeId, categoryId } = params;
    const container = await templatesFolder("尚未配置图库文件夹，无法保存异形裁切模板");
    const scope = requireScope(storeId, categoryId);
    const source = await readTemplateSource(params);
    const picture = await normalize(source, scope);
    await assertHasAlpha(picture);
    const [mask, overlay] = await Promise.all([buildMask(picture), buildOverlay(picture)]);

    const folder = join(container, String(scope.storeId), String(scope.categoryId), uniqueName());
    const filePath = join(folder, `source.${source.extension}`);
    const maskPath = join(folder, "mask.png");
    const overlayPath = join(folder, "overlay.png");
    await writeFileAtomically(filePath, source.bytes);
    await writeFileAtomically(maskPath, mask);
    await writeFileAtomically(overlayPath, overlay);

    const name = params.name?.trim() || source.stem;
    return clipTemplateRepository.insert({ ...scope, name, filePath, maskPath, overlayPath });
  }

  /** The box around the shape, in canvas pixels; null without the template or without a shape. */
  async maskBBox(id: number): Promise<AutoAlignTarget | null> {
    const template = clipTemplateRepository.get(id);
    return template && opaqueBox(template.maskPath);
  }

  async delete(id: number): Promise<void> {
    const template = clipTemplateRepository.get(id);
    if (!template) throw new AppError("E_TEMPLATE_NOT_FOUND", "模板不存在或已被删除");
    const container = await templatesFolder("尚未配置图库文件夹，无法校验模板删除范围");
    // The row may have come with another machine's snapshot, so its path alone never licenses a removal.
    const folder = dirname(resolve(template.filePath));
    if (!isReallyInside(folder, container)) {
      throw new AppError("E_REMOTE_PATH_NOT_ALLOWED", "模板落盘目录不在图库模板目录内，已拒绝删除");
    }

    clipTemplateRepository.delete(id);
    await rm(folder, { recursive: true, force: true });
  }
}

export const clipTemplateService = new ClipTemplateService();

/** Where the point pick puts a print: into the template's shape, or else onto the whole canvas. */
export async function resolveAlignTarget(target: PixelSize, templateId?: number): Promise<AutoAlignTarget> {
  const box = typeof templateId === "number" ? await clipTemplateService.maskBBox(templateId) : null;
  return box ?? { x: 0, y: 0, width: target.width, height: target.height };
}

async function templatesFolder(withoutLibrary: string): Promise<string> {
  if (!libraryService.isConfigured()) throw new AppError("E_LIB_NOT_CONFIGURED", withoutLibrary);
  return join(await libraryService.existingRoot(), CLIP_TEMPLATE_DIR_NAME);
}

/** The ids become folder names, so they are the catalogue's own and not the request's. */
function requireScope(storeId: number, categoryId: number) {
  const store = galleryRepository.getStore(storeId);
  if (!store) throw new AppError("E_PARAM", "店铺不存在");
  const category = galleryRepository.getCategory(categoryId);
  if (!category) throw new AppError("E_PARAM", "品类不存在");
  const preset = galleryRepository.getSize(storeId, categoryId);
  if (!preset) {
    throw new AppError(
      "E_TEMPLATE_NO_PRESET",
      "当前店铺×品类尚未配置预设尺寸，无法绑定异形裁切模板（设置 → 图库 → 图库结构）",
    );
  }
  return { storeId: store.id, categoryId: category.id, width: preset.width, height: preset.height };
}
