import { pathExists } from "@main/lib/files";
import { sharp } from "@main/lib/sharp";
import { logWarn } from "@main/services/logger";
import { THUMBNAIL } from "@shared/constants";
import { AppError } from "@shared/errors";
import { takeMissingSourceNotice } from "@shared/missing-source";

/**
 * How the pages show an image that lies outside the folders of the file scheme. When a whole source folder
 * has gone, `reportedFolders` keeps that to one entry in the log.
 */
export async function renderPreviewDataUri(
  { path, maxEdge }: { path: string; maxEdge?: number },
  reportedFolders: Set<string>,
): Promise<string> {
  if (!(await pathExists(path))) {
    const notice = takeMissingSourceNotice(reportedFolders, path);
    if (notice) logWarn("MAIN", `[fs:read-data-uri] ${notice}`);
    throw new AppError("E_FS_NOT_FOUND", "图片文件已丢失或已被移动", { quietLog: true });
  }

  const edgePx = maxEdge ?? THUMBNAIL.maxEdge;
  const webp = await sharp(path)
    .autoOrient()
    .resize(edgePx, edgePx, { fit: "inside", withoutEnlargement: true })
    .webp({ quality: THUMBNAIL.quality })
    .toBuffer();
  return `data:image/webp;base64,${webp.toString("base64")}`;
}
