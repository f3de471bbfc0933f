import type { PreviewItem, SkippedInfo } from "@renderer/lib/intake/intake";
import { type ImagePickerScanConfig, useImagePicker } from "@renderer/lib/intake/use-image-picker";
import {
  type FolderSetting,
  rememberFolder,
  useFolderChoice,
} from "@renderer/lib/requests/remembered-folder";
import { useTask } from "@renderer/lib/tasks/use-task";
import { useChosenFiles } from "@renderer/stores/page-dirty-store";
import { toastSuccess } from "@renderer/stores/toast-store";
import type { ModuleId } from "@shared/module";
import type { BatchParams, TaskType } from "@shared/types";
import { useState } from "react";

interface BatchToolOptions {
  taskType: TaskType & ModuleId;
  /** The tool's name, such as "图片压缩". */
  name: string;
  /** What it does to an image, such as "压缩"; the texts of dialogs and toasts are built from it. */
  verb: string;
  outputSetting: FolderSetting;
  defaultTemplate: string;
  folderChannel?: ImagePickerScanConfig["folderChannel"];
}

export type BatchTool = Omit<ReturnType<typeof useBatchTool>, "summary">;

/** What compression, upscaling and cutting out share: a list of images, an output folder, a task, its summary. */
export function useBatchTool<Summary>(options: BatchToolOptions) {
  const { taskType, verb, outputSetting, defaultTemplate } = options;
  const [template, setTemplate] = useState(defaultTemplate);
  // The task's own result: the newest summary of its type may be that of a workflow's batch by now.
  const [summary, setSummary] = useState<Summary | null>(null);
  const task = useTask<Summary>(taskType, { onFinished: setSummary });
  const sources = useSources(options, task.isRunning);
  const [outputDir, chooseOutputDir] = useOutputDir(outputSetting);

  /** `submit` may answer null to start nothing after all. */
  async function start(submit: (batch: BatchParams) => Promise<{ taskId: string } | null>): Promise<void> {
    const batch = { paths: sources.items.map(({ path }) => path), outputDir, filenameTemplate: template };
    if (!(await task.start(() => submit(batch)))) return;
    setSummary(null);
    chooseOutputDir(outputDir);
    toastSuccess(`${verb}任务已开始`);
  }

  const clearSummary = () => setSummary(null);
  return {
    verb,
    sources,
    template,
    setTemplate,
    outputDir,
    chooseOutputDir,
    task,
    start,
    summary,
    clearSummary,
  };
}

function useSources({ taskType, name, verb, folderChannel }: BatchToolOptions, isRunning: boolean) {
  const [items, setItems] = useState<PreviewItem[]>([]);
  const [skipped, setSkipped] = useState<SkippedInfo | null>(null);
  const [folder, setFolder] = useState<string | null>(null);
  useChosenFiles(taskType, items.length > 0);
  const picker = useImagePicker<PreviewItem>({
    name,
    folderTitle: `选择待${verb}的图片文件夹`,
    toItem: ({ path, filename, sizeBytes }) => ({ path, filename, sizeBytes }),
    setItems,
    setSkipped,
    // The tools work on this machine's files, also while it is a partner.
    scan: { folderChannel, isRemote: true, localScanWhenRemote: true, anySize: true },
    blocked: () => (isRunning ? `${verb}任务进行中，暂不能更改图片来源` : null),
    onScanned: (scanned) => void setFolder(scanned.folder),
  });

  const remove = (path: string) => setItems((current) => current.filter((item) => item.path !== path));
  function clear(): void {
    picker.invalidatePending();
    setItems([]);
    setSkipped(null);
    setFolder(null);
  }

  return { items, skipped, folder, picker, remove, clear };
}

function useOutputDir(setting: FolderSetting) {
  const [outputDir, setOutputDir] = useFolderChoice(setting);

  function choose(folder: string): void {
    setOutputDir(folder);
    void rememberFolder(setting, folder);
  }

  return [outputDir, choose] as const;
}
