import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useTask } from "@renderer/lib/tasks/use-task";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { RiskPackageImportSummary, RiskPackagePreview } from "@shared/types";
import { useState } from "react";

export type PackageImport = ReturnType<typeof usePackageImport>;

interface ChosenPackage {
  packagePath: string;
  /** Null while it is being checked, and when it could not be opened. */
  preview: RiskPackagePreview | null;
  isLoading: boolean;
}

/** `onEnded` is called for a failed or cancelled import too: it keeps the entries that it had written. */
export function usePackageImport(onEnded: () => void) {
  const [chosen, setChosen] = useState<ChosenPackage | null>(null);
  const [lastImport, setLastImport] = useState<RiskPackageImportSummary | null>(null);
  const task = useTask("risk-import", { onFinished: showSummary, onEnded, announcesFinish: true });

  async function validate(packagePath: string | null): Promise<void> {
    if (!packagePath) return;
    let preview: RiskPackagePreview | null = null;
    setChosen({ packagePath, preview, isLoading: true });
    await attempt(async () => {
      preview = await invoke("risk:package-preview", { packagePath });
    });
    setChosen({ packagePath, preview, isLoading: false });
  }

  async function start(): Promise<void> {
    if (!chosen) return;
    const { packagePath } = chosen;
    if (await task.start(() => invoke("risk:package-import", { packagePath })))
      toastSuccess("已开始导入，进度见侧边栏");
  }

  async function showSummary(): Promise<void> {
    setChosen(null);
    const summary = await invoke("risk:last-package-import").catch(() => null);
    if (!summary) return toastSuccess("风险数据包导入完成");
    setLastImport(summary);
    const text = `风险数据包导入完成：新增 ${summary.imported}，合并 ${summary.merged}，确认安全 ${summary.negative}`;
    if (summary.skipped.length > 0) toastError(`${text}，${summary.skipped.length} 条失败`);
    else toastSuccess(text);
  }

  return {
    chosen,
    lastImport,
    isImporting: task.isRunning,
    start,
    validate,
    chooseFolder: () =>
      attempt(async () =>
        validate(
          await invoke("dialog:pick-folder", { title: "选择风险数据包文件夹（根目录含 manifest.json）" }),
        ),
      ),
    chooseZip: () =>
      attempt(async () =>
        validate(await invoke("dialog:pick-file", { title: "选择风险数据包 zip", extensions: ["zip"] })),
      ),
  };
}
