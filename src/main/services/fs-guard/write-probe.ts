/*
 * Finds out whether a folder takes files by writing a small one into it, and turns a failure into
 * an E_FS_LOCKED error whose text names the likely cause. The wording is exported for writes that
 * fail elsewhere.
 */
import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ensureFolder, removeAbandonedFiles, tempPathBeside } from "@main/lib/files";
import { AppError, errorCode, isDiskFull } from "@shared/errors";

export async function ensureOutputWritable(dir: string, place?: string): Promise<void> {
  if (!dir?.trim()) throw new AppError("E_FS_LOCKED", "未选择输出目录");

  const probe = tempPathBeside(join(dir, "probe"));
  try {
    await ensureFolder(dir);
    await writeFile(probe, "ok");
    await rm(probe, { force: true });
    await removeAbandonedFiles(dir);
  } catch (error) {
    // Force accepts that no probe exists yet, as when the folder could not be created. A failure
    // here is swallowed, so that the first error is the one explained.
    await rm(probe, { force: true }).catch(() => {});
    throw writeFailure(error, dir, place);
  }
}

/** What to tell the user when a file could not be written below `dir`, whose role `place` names. */
export function writeFailure(error: unknown, dir: string, place = "输出目录"): AppError {
  const text = isDiskFull(error)
    ? `${place}所在的磁盘空间不足：${dir}，请清理该磁盘后重试`
    : explainFailure(errorCode(error), dir, place);
  return new AppError("E_FS_LOCKED", text);
}

function explainFailure(code: string, dir: string, place: string): string {
  switch (code) {
    case "ENOENT":
      return `${place}无法创建，所在磁盘可能已断开或路径无效：${dir}`;
    case "EROFS":
      return `${place}位于只读磁盘，无法写入：${dir}，请更换${place}`;
    case "EACCES":
    case "EPERM":
      return `没有${place}的写入权限，或目录被设为只读：${dir}，请检查权限或更换目录`;
    case "EBUSY":
    case "ENOTEMPTY":
      return `${place}正被其他程序占用：${dir}，请关闭资源管理器/图片查看器等占用窗口后重试`;
    // Stands for an error without a code, so the text shows none.
    case "E_UNKNOWN":
      return `${place}当前不可写入：${dir}，请关闭可能占用它的程序或更换目录`;
    default:
      return `${place}当前不可写入（${code}）：${dir}，请关闭可能占用它的程序或更换目录`;
  }
}
