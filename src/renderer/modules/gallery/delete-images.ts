import { invoke } from "@renderer/lib/requests/invoke";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { IpcData } from "@shared/ipc";
import { TRASH_HINT } from "./image-changes";

type Deletion = IpcData<"images:delete">;

/** Deletes the images and says what became of them and their files. */
export async function deleteImages(ids: number[]): Promise<Deletion> {
  const deletion = await invoke("images:delete", { ids });
  const { deleted, skipped } = deletion;
  if (deleted > 0) toastSuccess(`已删除 ${deleted} 张图片，${describeFiles(deletion)}`);
  if (skipped.length > 0)
    toastError(
      `${skipped.length} 张图片未删除：文件无法移入回收站，可能正被其他程序占用，或磁盘只读、已断开`,
    );
  else if (deleted === 0) toastError("没有删除任何图片：所选图片已不在图库中");
  return deletion;
}

function describeFiles({ deleted, withoutFile }: Deletion): string {
  if (!withoutFile) return `原文件已移入回收站${TRASH_HINT}`;
  const which = withoutFile < deleted ? `其中 ${withoutFile} 张` : "但";
  return `${which}没有找到文件，回收站里也没有。如果在文件夹里改过名，做一次「同步盘点」就能找到`;
}
