import { invoke } from "@renderer/lib/requests/invoke";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { DownloadKind } from "@shared/ipc";
import { INTO_SERVICE } from "./component-downloads";
import { trackDownload } from "./download-store";

/** After a reload of the window, which ends no download. Never fails. */
export async function resumeDownloads(): Promise<void> {
  const kinds = await invoke("downloads:running").catch(() => []);
  await Promise.all(kinds.map((kind) => trackDownload(kind, () => seeToItsEnd(kind))));
}

async function seeToItsEnd(kind: DownloadKind): Promise<void> {
  try {
    const model = await invoke("downloads:wait", { kind });
    if (!model) return;
    await INTO_SERVICE[kind](model.path);
    toastSuccess("组件下载完成");
  } catch (error) {
    toastError(`组件下载失败：${errorMessage(error)}`);
  }
}
