// Requests that several views send. Each reports its own outcome in a toast and never fails.

import { trackDownload } from "@renderer/components/download";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useSettingsStore } from "@renderer/stores/settings-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { inMiB } from "@shared/bytes";
import { errorMessage } from "@shared/errors";
import type { DownloadKind, IpcData } from "@shared/ipc";
import type { SettingsPatch } from "@shared/types";

type Patch = SettingsPatch;

const updateSettings = (patch: Patch) => useSettingsStore.getState().update(patch);

/** Answers whether the patch was stored. */
export function saveSettings(patch: Patch, successText?: string): Promise<boolean> {
  return attempt(async () => {
    await updateSettings(patch);
    if (successText) toastSuccess(successText);
  });
}

export function pickModelFile(
  channel: `${"embedding" | "superres" | "removebg"}:pick-model-file`,
  patchFor: (path: string) => Patch,
  successText = "已选择模型文件",
): Promise<boolean> {
  return attempt(async () => {
    const path = await invoke(channel);
    if (path) await saveSettings(patchFor(path), successText);
  });
}

export function downloadModel(
  kind: DownloadKind,
  request: () => Promise<IpcData<"segment:download-model">>,
  patchFor?: (path: string) => Patch,
): Promise<void> {
  return trackDownload(kind, async () => {
    try {
      const { path, sizeBytes } = await request();
      if (patchFor) await updateSettings(patchFor(path));
      const model = kind === "segment" ? "分割模型" : "模型";
      toastSuccess(`${model}下载并安装完成（${inMiB(sizeBytes)} MB）`);
    } catch (error) {
      toastError(`组件下载失败：${errorMessage(error)}`);
    }
  });
}
