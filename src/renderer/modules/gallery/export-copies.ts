import { invoke } from "@renderer/lib/requests/invoke";
import { type FolderSetting, recallFolder, rememberFolder } from "@renderer/lib/requests/remembered-folder";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { IpcArgs } from "@shared/ipc";
import type { FileFailure } from "@shared/types";

interface ExportRequest {
  images: Omit<IpcArgs<"images:export">[0], "outputDir">;
  /** Of the folder dialog. */
  title: string;
  /** The setting that remembers the folder from one export to the next. */
  folderSetting: FolderSetting;
}

export interface ExportOutcome {
  folder: string;
  /** The copies that are now in the folder. */
  copied: number;
  /** The item codes of the images that gave no copy. */
  notFound: string[];
  /** By item code as well. */
  failed: FileFailure[];
  /** On a partner machine, the copies that the host made but could not deliver. */
  notFetched: number;
}

/** Asks for a folder and fills it with copies named by item code. Null when the user cancels. */
export async function exportCopies({
  images,
  title,
  folderSetting,
}: ExportRequest): Promise<ExportOutcome | null> {
  const defaultPath = (await recallFolder(folderSetting)) || undefined;
  const folder = await invoke("dialog:pick-folder", { title, defaultPath });
  if (!folder) return null;

  const outcome = await (isPartnerMachine() ? copyFromHost : copyHere)(images, folder);
  await rememberFolder(folderSetting, folder);
  return outcome;
}

/** `missing` is what the toast calls the images that gave no copy. */
export function reportExport(
  { folder, copied, notFound, failed, notFetched }: ExportOutcome,
  missing: string,
): void {
  const notes = [
    notFound.length > 0 ? `（${notFound.length} 张${missing}）` : "",
    failed[0] ? `（${failed.length} 张复制失败：${failed[0].error}）` : "",
    notFetched > 0 ? `（${notFetched} 张从主机取回失败）` : "",
  ].join("");
  if (copied > 0) (notes ? toastError : toastSuccess)(`已导出 ${copied} 张${notes} 到：${folder}`);
  else toastError(`导出失败${notes}`);
}

async function copyHere(images: ExportRequest["images"], folder: string): Promise<ExportOutcome> {
  const { exported, notFound, failed = [] } = await invoke("images:export", { ...images, outputDir: folder });
  return { folder, copied: exported, notFound, failed, notFetched: 0 };
}

/** Without an output folder the host writes into a temporary one of its own. */
async function copyFromHost(images: ExportRequest["images"], folder: string): Promise<ExportOutcome> {
  const { paths = [], notFound, failed = [] } = await invoke("images:export", { ...images, outputDir: "" });
  const download = await invoke("remote:download-files", { paths, destDir: folder });
  return { folder, copied: download.downloaded, notFound, failed, notFetched: download.failed.length };
}
