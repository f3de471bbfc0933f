import { mkdtemp, rm, stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { pathExists } from "@main/lib/files";
import { logWarn } from "@main/services/logger";
import { AppError, errorCode, errorMessage, isDiskFull } from "@shared/errors";
import { limitConcurrency } from "@shared/limit-concurrency";
import { shell } from "@shell/index";
import type { Report } from "./issues";
import { findInPackage, MANIFEST_FILE } from "./paths";

/** By the zip's path, so that a preview and the import after it unpack it once. */
const extractedZips = new Map<string, { version: string; folder: string }>();
const inTurn = limitConcurrency(1);

/** The folder that holds the manifest; null when an error has been reported. */
export async function resolveRoot(packagePath: string, report: Report): Promise<string | null> {
  const refuse = (message: string) => {
    report("E_PACKAGE_NOT_FOUND", message);
    return null;
  };
  const ifComplete = async (root: string, message: string) =>
    (await findInPackage(root, MANIFEST_FILE)) ? root : refuse(message);

  if (!(await pathExists(packagePath))) return refuse("风险数据包不存在或已被移动");
  const stats = await stat(packagePath);
  if (stats.isDirectory()) return ifComplete(packagePath, "包根目录缺少 manifest.json");
  if (!stats.isFile() || extname(packagePath).toLowerCase() !== ".zip")
    return refuse("仅支持文件夹或 .zip 风险数据包");

  try {
    const folder = await inTurn(() => extract(packagePath, `${stats.size}:${stats.mtimeMs}`));
    return ifComplete(folder, "zip 根目录缺少 manifest.json（不要把包再套一层文件夹）");
  } catch (error) {
    logWarn("MAIN", `[risk-package] zip 解压失败 ${packagePath}：${errorMessage(error)}`);
    report("E_RECORD_PARSE", `zip 解压失败：${reasonOf(error)}`);
    return null;
  }
}

/** The libraries that read and unpack it name offsets and signatures. */
function reasonOf(error: unknown): string {
  if (error instanceof AppError || isDiskFull(error)) return errorMessage(error);
  return ["EBUSY", "EPERM", "EACCES"].includes(errorCode(error))
    ? "文件正被其他程序占用或没有访问权限，请关闭那个程序后重试"
    : "文件不完整或已损坏，请重新下载后再试";
}

/** For the shutdown: they may hold gigabytes, and no later start would know of them. */
export async function discardUnpackedPackages(): Promise<void> {
  for (const { folder } of extractedZips.values()) await discard(folder);
  extractedZips.clear();
}

/** A zip that was repaired and saved under the same name has another `version`. */
async function extract(zipPath: string, version: string): Promise<string> {
  const earlier = extractedZips.get(zipPath);
  if (earlier?.version === version && (await pathExists(earlier.folder))) return earlier.folder;
  extractedZips.delete(zipPath);
  if (earlier) await discard(earlier.folder);

  const { unzip } = await import("./unzip");
  const folder = await mkdtemp(join(shell.info.tempDir, `gravomi-risk-package-${Date.now()}-`));
  try {
    await unzip(zipPath, folder);
  } catch (error) {
    await discard(folder);
    throw error;
  }
  extractedZips.set(zipPath, { version, folder });
  return folder;
}

/** A folder that stays is in nobody's way. */
function discard(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true }).catch(() => {});
}
