import { constants, statfs } from "node:fs/promises";
import { join } from "node:path";
import { copyAsWritable } from "@main/lib/files";
import { MIB } from "@shared/bytes";
import { AppError } from "@shared/errors";
import { shell } from "@shell/index";

const SPACE_MARGIN = 1.2;
/** What uploads leave free: how many will follow is not known. */
const UPLOAD_RESERVE_BYTES = 500 * MIB;

/**
 * Copies a batch onto the system's disk without filling it up: the database would stop, and other programs
 * with it. Where a disk lets files share their content, copies take no room.
 */
export class Copier {
  private room?: Promise<void>;

  constructor(
    private readonly folder: string,
    private readonly batchBytes: number,
  ) {}

  async copy(source: string, filename: string): Promise<void> {
    const target = join(this.folder, filename);
    // Exclusive, in case the disk takes two more names for one. Half a copy is removed by `copyFile` itself.
    const { COPYFILE_EXCL, COPYFILE_FICLONE_FORCE } = constants;
    const shares = copyAsWritable(source, target, COPYFILE_EXCL | COPYFILE_FICLONE_FORCE);
    if (await shares.then(() => true).catch(() => false)) return;

    this.room ??= this.assertRoom();
    await this.room;
    await copyAsWritable(source, target, COPYFILE_EXCL);
  }

  private async assertRoom(): Promise<void> {
    const freeBytes = await freeBytesIn(this.folder);
    const neededBytes = this.batchBytes * SPACE_MARGIN;
    if (freeBytes >= neededBytes) return;
    throw new AppError(
      "E_FS_DISK_FULL",
      `存放临时文件的磁盘空间不足：需要约 ${Math.ceil(neededBytes / MIB)}MB，` +
        `剩余 ${Math.floor(freeBytes / MIB)}MB（${shell.info.tempDir}）。请清理该磁盘后重试`,
    );
  }
}

/** A full disk would stop the host's database. */
export async function assertRoomForUpload(stageDir: string, sizeBytes: number): Promise<void> {
  const freeBytes = await freeBytesIn(stageDir);
  if (freeBytes - sizeBytes >= UPLOAD_RESERVE_BYTES) return;
  throw new AppError(
    "E_FS_DISK_FULL",
    `主机存放临时文件的磁盘只剩 ${Math.floor(freeBytes / MIB)}MB（${shell.info.tempDir}），上传已停止。` +
      "请减少张数分批上传，或先在主机上清理该磁盘",
  );
}

async function freeBytesIn(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}
