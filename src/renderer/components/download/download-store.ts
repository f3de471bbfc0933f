// Downloads belong to the window, not to a page: whoever returns to a page finds its download still shown.

import type { DownloadKind, DownloadProgress, IpcEventMap } from "@shared/ipc";
import { create } from "zustand";

export interface RunningDownload {
  /** Of the current file; null until its first bytes arrive. */
  progress: DownloadProgress | null;
  /** Known for the files of a recognition tier. */
  file?: { modelId: string; label: string };
}

export const useDownloadStore = create<Partial<Record<DownloadKind, RunningDownload>>>(() => ({}));

/** Shows `work` as the download of its kind. Does nothing while there is one already. */
export async function trackDownload(
  kind: DownloadKind,
  work: (beginFile: (file: RunningDownload["file"]) => void) => Promise<unknown>,
): Promise<void> {
  if (useDownloadStore.getState()[kind]) return;
  const show = (download?: RunningDownload) => useDownloadStore.setState({ [kind]: download });

  show({ progress: null });
  const stop = window.api.on(`${kind}:download-progress`, (event) =>
    show({ ...useDownloadStore.getState()[kind], progress: progressOf(event) }),
  );
  try {
    await work((file) => show({ progress: null, file }));
  } finally {
    stop();
    show(undefined);
  }
}

/** The two segmentation files each fill half of the bar, so that it never jumps back. */
function progressOf(event: IpcEventMap[`${DownloadKind}:download-progress`]): DownloadProgress {
  const { done, total } = event;
  if (!("phase" in event)) return { done, total };
  return { done: (done + (event.phase === "decoder" ? total : 0)) / 2, total };
}
