import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { DownloadProgress } from "@shared/ipc";
import { useEffect, useRef, useState } from "react";
import { COMPONENT_DOWNLOADS, type ComponentKind, downloadTextFiles } from "./component-downloads";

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

const PROGRESS_EVENTS = [
  "embedding:download-progress",
  "superres:download-progress",
  "removebg:download-progress",
] as const;

/** The downloads of one page. They go on to their end when the page is gone. */
export function useComponentDownload(): ComponentDownload {
  const [busyKind, setBusyKind] = useState<ComponentKind | null>(null);
  const [progress, setProgress] = useState<DownloadProgress | null>(null);
  // `busyKind` would tell a second call only after the next render.
  const isRunning = useRef(false);

  useEffect(() => {
    const stops = PROGRESS_EVENTS.map((event) =>
      window.api.on(event, ({ done, total }) => setProgress({ done, total })),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  const showBusy = (kind: ComponentKind | null) => {
    isRunning.current = kind !== null;
    setBusyKind(kind);
    setProgress(null);
  };

  const run = async (steps: { kind: ComponentKind; install: () => Promise<string> }[]) => {
    if (isRunning.current) return;
    try {
      for (const { kind, install } of steps) {
        showBusy(kind);
        toastSuccess(await install());
      }
    } catch (error) {
      toastError(`下载失败：${errorMessage(error)}`);
    } finally {
      showBusy(null);
    }
  };

  const downloadAll = (kinds: readonly ComponentKind[]) =>
    run(kinds.map((kind) => ({ kind, install: COMPONENT_DOWNLOADS[kind] })));

  return {
    busyKind,
    progress,
    download: (kind) => downloadAll([kind]),
    downloadAll,
    downloadZeroShot: () => run([{ kind: "embedding", install: downloadTextFiles }]),
  };
}
