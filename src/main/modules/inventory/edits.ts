import { join } from "node:path";
import { sharp } from "@main/lib/sharp";
import { ingestRepository } from "@main/services/ingest";
import { logInfo, logWarn } from "@main/services/logger";
import type { TaskContext } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { errorMessage } from "@shared/errors";
import type { SyncReport } from "@shared/types";
import type { EditedDesign } from "./compare";
import { thumbnailLocator } from "./repair";

/** Lets the records follow what was edited in the folder. A file that does not open changes nothing. */
export async function takeOverEdits(
  root: string,
  edited: EditedDesign[],
  ctx: TaskContext,
): Promise<Pick<SyncReport, "editedCount" | "damaged">> {
  const thumbnailOf = thumbnailLocator(root);
  const damaged: string[] = [];
  for (const [index, { record, file }] of edited.entries()) {
    ctx.throwIfCancelled();
    ctx.progress(index, edited.length, `更新改过的图片 ${index + 1}/${edited.length}…`);
    const picture = await openPicture(root, file.relPath);
    if (!picture) {
      damaged.push(file.relPath);
      continue;
    }
    // First, because the next scan recognises an edit by the record. A full disk is no fault of the picture's.
    const thumbnailPath = thumbnailOf(record);
    if (thumbnailPath) await thumbnailService.write(picture.thumbnail, thumbnailPath);
    const { relPath: filePath, hash, sizeBytes } = file;
    ingestRepository.takeOverEdit(record.id, { filePath, hash, sizeBytes, ...picture.properties });
    logInfo("MAIN", `[sync] 图片在文件夹中改过，已更新 ${record.name}`);
  }
  return { editedCount: edited.length - damaged.length, damaged };
}

async function openPicture(root: string, relPath: string) {
  const path = join(root, relPath);
  try {
    const thumbnail = await thumbnailService.render(path);
    const {
      autoOrient: { width, height },
      format,
    } = await sharp(path).metadata();
    return { thumbnail, properties: { width, height, format } };
  } catch (error) {
    logWarn("MAIN", `[sync] 图片无法打开 ${relPath}: ${errorMessage(error)}`);
    return null;
  }
}
