import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ensureFolder } from "@main/lib/files";
import { AppError, errorCode } from "@shared/errors";

export async function ensureOutputWritable(dir: string): Promise<void> {
  if (!dir?.trim()) throw new AppError("E_FS_LOCKED", "未选择输出目录");

  const probe = join(dir, `.write-probe-${process.pid}-${Date.now()}.tmp`);
  try {
    await ensureFolder(dir);
    await writeFile(probe, "ok");
    await rm(probe, { force: true });
  } catch (error) {
    await rm(probe, { force: true }).catch(() => {});
    throw new AppError("E_FS_LOCKED", explainFailure(errorCode(error), dir));
  }
}

function explainFailure(code: string, dir: string): string {
  switch (code) {
    case "ENOENT":
      return `输出目录无法创建，所在磁盘可能已断开或路径无效：${dir}`;
    case "EROFS":
      return `输出目录位于只读磁盘，无法写入：${dir}，请更换输出目录`;
    case "EACCES":
    case "EPERM":
      return `没有输出目录的写入权限，或目录被设为只读：${dir}，请检查权限或更换目录`;
    case "EBUSY":
    case "ENOTEMPTY":
      return `输出目录正被其他程序占用：${dir}，请关闭资源管理器/图片查看器等占用窗口后重试`;
    case "E_UNKNOWN":
      return `输出目录当前不可写入：${dir}，请关闭可能占用它的程序或更换目录`;
    default:
      return `输出目录当前不可写入（${code}）：${dir}，请关闭可能占用它的程序或更换目录`;
  }
}
