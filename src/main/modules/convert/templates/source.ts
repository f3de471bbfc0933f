// The file from which a template is made: chosen on this machine, or uploaded by a partner.

import { stat } from "node:fs/promises";
import { extname, join, win32 } from "node:path";
import { readRegularFile } from "@main/lib/picture-file";
import { isReallyInside } from "@main/services/lan-path-guard";
import { inMiB, MIB } from "@shared/bytes";
import { CLIP_TEMPLATE_EXTENSIONS, MAX_IMAGE_SIZE_BYTES } from "@shared/constants";
import { AppError } from "@shared/errors";
import type { ConvertTemplatePickResult, ConvertTemplateUploadParams } from "@shared/types";
import { shell } from "@shell/index";

export interface TemplateSource {
  bytes: Buffer;
  /** The file name without its extension. */
  stem: string;
  /** In lower case. */
  extension: string;
}

export async function pickTemplateFile(): Promise<ConvertTemplatePickResult | null> {
  const [path] = await shell.dialogs.openFiles({
    title: "选择异形裁切模板（中间形状透明、周围有色）",
    filters: [{ name: "模板图片", extensions: CLIP_TEMPLATE_EXTENSIONS }],
  });
  return path ? { path, name: win32.basename(path), sizeBytes: (await stat(path)).size } : null;
}

export async function readTemplateSource(params: ConvertTemplateUploadParams): Promise<TemplateSource> {
  const path = locate(params);
  const { base: filename, name: stem } = win32.parse(path);
  const extension = extname(filename).slice(1).toLowerCase();
  if (!CLIP_TEMPLATE_EXTENSIONS.includes(extension)) {
    const allowed = CLIP_TEMPLATE_EXTENSIONS.join(" / ");
    throw badFormat(`不支持的模板格式 .${extension}（仅支持 ${allowed}，需含透明区域）`);
  }

  const stats = await stat(path).catch(() => null);
  if (!stats) throw new AppError("E_FS_NOT_FOUND", `模板文件不存在：${filename}`);
  if (!stats.isFile()) throw badFormat("模板必须是单个文件");
  if (stats.size > MAX_IMAGE_SIZE_BYTES) {
    throw badFormat(`模板文件过大（${inMiB(stats.size)}MB，上限 ${MAX_IMAGE_SIZE_BYTES / MIB}MB）`);
  }
  return { bytes: await readRegularFile(path), stem, extension };
}

function locate({ sourcePath, stageDir, filename }: ConvertTemplateUploadParams): string {
  if (sourcePath) return sourcePath;
  if (!stageDir || !filename)
    throw new AppError("E_PARAM", "缺少模板源文件（sourcePath 或 stageDir + filename）");

  // Only the folder has passed the path guard. A partner's name must not leave it, by separators or by a link.
  const path = join(stageDir, win32.basename(filename));
  if (isReallyInside(path, stageDir)) return path;
  throw new AppError("E_REMOTE_PATH_NOT_ALLOWED", `模板文件不在上传目录内，已拒绝：${filename}`);
}

function badFormat(message: string): AppError {
  return new AppError("E_TEMPLATE_BAD_FORMAT", message);
}
