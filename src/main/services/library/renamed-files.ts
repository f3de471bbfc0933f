// What renaming files by hand means for work on a single record. The records follow their pictures, but only at
// the next inventory, and one of them may then lie where another's item code points.

import { stat } from "node:fs/promises";
import { posix } from "node:path";
import { hashService } from "@main/services/hash";
import { type ImageFileRow, ingestRepository } from "@main/services/ingest";
import { namingService } from "@main/services/naming";
import { AppError } from "@shared/errors";
import { modernPath, resolveLibraryFile } from "./paths";

/**
 * Comes before work on the file of a record. Another record's picture may lie at its path, and would be deleted,
 * replaced or exported in its place.
 */
export async function assertOwnPicture(root: string, relPath: string): Promise<void> {
  const record = ingestRepository.findByPath(relPath);
  const path = resolveLibraryFile(root, relPath);
  if (!record || !path) return;
  // To read every file would take minutes, and few pictures of a group have the same size.
  const stats = await stat(path).catch(() => null);
  const isTelling = stats?.size === record.size_bytes && !ingestRepository.hasEqualSizeInGroup(record.id);
  if (!stats?.isFile() || isTelling) return;

  const hash = await hashService.sha256(path).catch(() => "");
  if (!ingestRepository.findByHashExcept(hash, record.id)) return;
  throw new AppError(
    "E_STATE",
    `图库文件夹中的文件改过名，「${record.name}」的位置上现在是另一张图。请先做一次「同步盘点」，再重试`,
  );
}

/** Where a record's new picture goes: to the path of its item code, or beside its old one if that is another's. */
export function placeForNewPicture(
  codePath: string,
  old: Pick<ImageFileRow, "id" | "file_path"> | undefined,
): string {
  const besideOld = old && modernPath(old.file_path).replace(/[^.]*$/, "") + codePath.replace(/^.*\./, "");
  const isFree = (relPath: string) => (ingestRepository.findByPath(relPath)?.id ?? old?.id) === old?.id;
  const place = [codePath, besideOld ?? codePath].find(isFree);
  if (!place) throw new AppError("E_STATE", `目标路径已被其他图片占用：${codePath}`);
  return place;
}

/** By which the trash remembers the file of a record, so that a restored design gets its own item code back. */
export function codePathOf({ name, file_path }: Pick<ImageFileRow, "name" | "file_path">): string {
  const { dir, ext } = posix.parse(modernPath(file_path));
  // Older libraries have names that are no item codes, and may hold any character.
  return namingService.parse(name) ? posix.join(dir, name + ext) : file_path;
}
