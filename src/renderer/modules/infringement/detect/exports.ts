import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { offerFolder, recallFolder, rememberFolder } from "@renderer/lib/requests/remembered-folder";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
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
        offerFolder(outputDir);
        if (failed > 0)
          toastError(
            `已导出 ${copied} 张图片，另有 ${failed} 张复制失败（已丢失、无法写入、检测后被修改，或已列入风险库）：${outputDir}`,
          );
        else toastSuccess(`已导出 ${copied} 张图片：${outputDir}`);
      });
    },
  };
}

/** The remembered folder is where the dialog begins. */
function inExportFolder(title: string, write: (folder: string) => Promise<void>): Promise<boolean> {
  return attempt(async () => {
    const defaultPath = (await recallFolder("lastInfringementExportDir")) || undefined;
    const folder = await invoke("dialog:pick-folder", { title, defaultPath });
    if (!folder) return;
    await write(folder);
    await rememberFolder("lastInfringementExportDir", folder);
  });
}
