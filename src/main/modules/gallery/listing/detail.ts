import { pathExists } from "@main/lib/files";
import { placementRepository } from "@main/modules/placements";
import { isRootPresent, joinStoredPath, resolveLibraryFile } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { proxyPath, proxyService } from "@main/services/proxy";
import { errorMessage } from "@shared/errors";
import type { ImageDetail } from "@shared/types";
import { listNewestChanges } from "../changes/change-log-repo";
import { shownRoot, thumbPathFor } from "../image-paths";
import { requireImage } from "../image-row-repo";
import { getImageLabels } from "../labels/label-link-repo";
import { getCategory } from "../structure/category-repo";
import { getGroup } from "../structure/group-repo";
import { getStore } from "../structure/store-repo";

/** As the database has it: only `ensureDetailProxy` looks for the proxy, on a drive that may not answer. */
export function getImageDetail(id: number): ImageDetail {
  const image = requireImage(id);
  const group = getGroup(image.groupId);
  const root = shownRoot();
  return {
    ...image,
    storeName: getStore(image.storeId)?.name ?? "",
    categoryName: getCategory(image.categoryId)?.name ?? "",
    groupName: group?.name ?? "",
    groupCode: group?.code ?? null,
    absolutePath: root ? joinStoredPath(root, image.filePath) : image.filePath,
    proxyPath: "",
    thumbPath: thumbPathFor(image),
    labels: getImageLabels(id),
    placements: placementRepository.listByImage(id),
    changeLogs: listNewestChanges(id),
  };
}

/** The detail with its proxy, made now if need be. Without one the page shows the full image. */
export async function ensureDetailProxy(id: number): Promise<ImageDetail> {
  const detail = getImageDetail(id);
  const root = shownRoot();
  if (!detail.fileHash || !root || !(await isRootPresent(root))) return detail;

  // Found by the stored hash, without reading the image.
  const cached = proxyPath(root, detail.fileHash, "jpg");
  if (await pathExists(cached)) return { ...detail, proxyPath: cached };
  try {
    const file = resolveLibraryFile(root, detail.filePath);
    if (!file) throw new Error("图片记录中的路径非法");
    return { ...detail, proxyPath: await proxyService.ensure(root, file) };
  } catch (error) {
    logWarn("MAIN", `[gallery] 代理图生成失败 ${detail.name}: ${errorMessage(error)}`);
    return detail;
  }
}
