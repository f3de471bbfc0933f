import { realpath, stat } from "node:fs/promises";
import { join } from "node:path";
import { pathExists } from "@main/lib/files";
import { AppError, errorMessage } from "@shared/errors";
import { isAllowedExternalUrl } from "@shared/external-url";
import { shell } from "@shell/index";

const MAC_BUNDLE_NAME = /\.(app|appex|action|workflow|scptd|pkg|mpkg|prefpane|saver|service|xpc)$/i;

export async function openExternalLink(url: string): Promise<void> {
  if (!isAllowedExternalUrl(url, shell.info.platform)) {
    throw new AppError("E_PARAM", `不支持的外部链接：${url}`);
  }
  await shell.system.openLink(url);
}

/** Folders only: the path may stem from another machine, and to open anything else may start a program. */
export async function openFolder(path: string): Promise<void> {
  // A link is judged, and opened, as what it leads to.
  const realPath = await realpath(path).catch(() => null);
  if (realPath === null) throw new AppError("E_FS_NOT_FOUND", "文件夹不存在或已被移动");
  if (!(await stat(realPath)).isDirectory() || (await isMacBundle(realPath))) {
    throw new AppError("E_PARAM", `只能打开文件夹，不能打开文件或程序：${path}`);
  }

  try {
    await shell.system.openFolder(realPath);
  } catch (error) {
    throw new AppError("E_FS_LOCKED", `打开文件夹失败：${errorMessage(error)}`);
  }
}

/** On macOS, applications and installers are folders, which the system runs instead of showing them. */
async function isMacBundle(folder: string): Promise<boolean> {
  if (shell.info.platform !== "darwin") return false;
  return MAC_BUNDLE_NAME.test(folder) || pathExists(join(folder, "Contents", "Info.plist"));
}
