import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { DownloadProgress } from "@shared/ipc";
import { COMPONENT_DOWNLOADS, type ComponentKind, downloadTextFiles } from "./component-downloads";
import { trackDownload, useDownloadStore } from "./download-store";

/** The actions report their outcome in a toast and never fail. While one runs, the others do nothing. */
export interface ComponentDownload {
  busyKind: ComponentKind | null;
  /** Of the current file. */
  progress: DownloadProgress | null;
  download(kind: ComponentKind): Promise<void>;
  /** One after the other; the first failure ends the run. */
  downloadAll(kinds: readonly ComponentKind[]): Promise<void>;
  downloadZeroShot(): Promise<void>;
}

export const COMPONENT_KINDS: readonly ComponentKind[] = ["embedding", "superres", "removebg"];

/** Shows a download wherever it was begun. A page that needs one component names it, and sees no other's. */
export function useComponentDownload(only?: ComponentKind): ComponentDownload {
  const watched = only ? [only] : COMPONENT_KINDS;
  const downloads = useDownloadStore();
  const busyKind = watched.find((kind) => downloads[kind]) ?? null;

  const run = async (steps: { kind: ComponentKind; install: () => Promise<string> }[]) => {
    if (watched.some((kind) => useDownloadStore.getState()[kind])) return;
    try {
      for (const { kind, install } of steps)
        await trackDownload(kind, async () => toastSuccess(await install()));
    } catch (error) {
      toastError(`下载失败：${errorMessage(error)}`);
    }
  };

  const downloadAll = (kinds: readonly ComponentKind[]) =>
    run(kinds.map((kind) => ({ kind, install: COMPONENT_DOWNLOADS[kind] })));

  return {
    busyKind,
    progress: (busyKind && downloads[busyKind]?.progress) ?? null,
    download: (kind) => downloadAll([kind]),
    downloadAll,
    downloadZeroShot: () => run([{ kind: "embedding", install: downloadTextFiles }]),
  };
}
