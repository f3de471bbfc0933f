import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { recallFolder, rememberFolder } from "@renderer/lib/requests/remembered-folder";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import { errorCode, errorMessage } from "@shared/errors";
import { classifyExportGroup } from "@shared/infringement-groups";
import type { ResultActions } from "../results/actions";

/** `scannedAt` names the files. */
export function exportActions(scannedAt: string): Pick<ResultActions, "onExport" | "onExportImages"> {
  return {
    onExport(format, items) {
      if (items.length === 0) return toastError("没有可导出的检测结果");
      void inExportFolder("选择导出目录", async (outputDir) => {
        const { rows, filePath } = await invoke("infringement:export-results", {
          items,
          format,
          outputDir,
          scannedAt,
        });
        toastSuccess(`已导出 ${rows} 行：${filePath}`);
      });
    },
    onExportImages(images, organizeByGroup) {
      if (images.length === 0) return toastError("没有可导出的图片");
      const items = images.map((image) => ({
        path: image.path,
        filename: image.filename,
        sha256: image.sha256,
        group: classifyExportGroup(image),
      }));
      void inExportFolder("选择图片导出目录", async (folder) => {
        const { copied, failed, outputDir } = await invoke("infringement:export-images", {
          items,
          outputDir: folder,
          organizeByGroup,
          scannedAt,
        });
        if (failed > 0)
          toastError(
            `已导出 ${copied} 张图片，另有 ${failed} 张复制失败（已丢失、无法写入、检测后被修改，或已列入风险库）：${outputDir}`,
          );
        else toastSuccess(`已导出 ${copied} 张图片：${outputDir}`);
      });
    },
  };
}

/** Asks for a folder only when none is remembered, or the remembered one cannot be written any more. */
function inExportFolder(dialogTitle: string, write: (folder: string) => Promise<void>): Promise<boolean> {
  return attempt(async () => {
    const remembered = await recallFolder("lastInfringementExportDir");
    try {
      if (remembered) return await write(remembered);
    } catch (error) {
      if (errorCode(error) !== "E_FS_LOCKED") throw error;
      toastInfo(errorMessage(error));
      await rememberFolder("lastInfringementExportDir", "");
    }

    const folder = await invoke("dialog:pick-folder", { title: dialogTitle });
    if (!folder) return;
    await write(folder);
    await rememberFolder("lastInfringementExportDir", folder);
  });
}
