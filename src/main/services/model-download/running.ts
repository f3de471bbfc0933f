// A download outlives the page that began it: a reloaded one finds it here, and waits for its end as well.

import type { DownloadedModel, DownloadKind } from "@shared/ipc";

const running = new Map<DownloadKind, Promise<DownloadedModel>>();

/** Answers the download itself. */
export function announceDownload(
  kind: DownloadKind,
  download: Promise<DownloadedModel>,
): Promise<DownloadedModel> {
  running.set(kind, download);
  const forget = () => {
    if (running.get(kind) === download) running.delete(kind);
  };
  download.then(forget, forget);
  return download;
}

export function runningDownloads(): DownloadKind[] {
  return [...running.keys()];
}

/** Null when it has ended meanwhile. */
export async function endOfDownload(kind: DownloadKind): Promise<DownloadedModel | null> {
  return (await running.get(kind)) ?? null;
}
