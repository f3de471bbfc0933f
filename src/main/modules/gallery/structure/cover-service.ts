// Store logos and category samples. They lie inside the library so that they move with it.

import { rm } from "node:fs/promises";
import { extname, join, win32 } from "node:path";
import { copyAsWritable, createFileAtomically, pathExists } from "@main/lib/files";
import { sharp } from "@main/lib/sharp";
import { holdsHostCopy } from "@main/services/connection-state";
import { hashService } from "@main/services/hash";
import { isRootPresent, libraryService, resolveLibraryFile, splitLibraryPath } from "@main/services/library";
import { logWarn } from "@main/services/logger";
import { settingsService } from "@main/services/settings";
import { COVER_KINDS, COVERS_DIR_NAME, SETTING_KEYS, SUPPORTED_FORMATS } from "@shared/constants";
import { AppError, errorMessage } from "@shared/errors";
import { type CoverKind, listLegacyCovers, updateCoverPath } from "./cover-repo";

interface CoverMigrateSummary {
  migrated: number;
  /** Their file is gone; they keep their absolute path and are not tried again. */
  missing: number;
  failed: number;
  /** The migration did not run. */
  skipped: boolean;
}

class CoverService {
  /** Answers the path to store: relative to the library root, with "/" on every platform. */
  async copy(srcPath: string, kind: CoverKind, id: number): Promise<string> {
    // Both become part of a file name.
    if (!Object.hasOwn(COVER_KINDS, kind)) throw new AppError("E_PARAM", `封面类型不合法：${kind}`);
    if (!Number.isSafeInteger(id) || id < 0) throw new AppError("E_PARAM", `封面所属的编号不合法：${id}`);
    if (!libraryService.isConfigured()) throw new Error("请先在设置页配置图库文件夹，再上传封面");
    const extension = extname(srcPath).slice(1).toLowerCase();
    if (!SUPPORTED_FORMATS.includes(extension)) {
      throw new Error(`封面格式不支持：${extension || "未知"}；支持：${SUPPORTED_FORMATS.join(", ")}`);
    }

    const hash16 = (await hashService.sha256(srcPath)).slice(0, 16);
    // The window draws no TIFF.
    const isDrawable = !extension.startsWith("tif");
    const storedExtension = isDrawable ? extension : "png";
    const relPath = `${COVERS_DIR_NAME}/${COVER_KINDS[kind]}/${kind}-${id}-${hash16}.${storedExtension}`;
    const target = join(await libraryService.existingRoot(), relPath);
    await createFileAtomically(target, async (tempPath) => {
      if (isDrawable) await copyAsWritable(srcPath, tempPath);
      else await sharp(srcPath).autoOrient().png().toFile(tempPath);
    });
    return relPath;
  }

  /** Touches only files in the covers folder, and never fails the save that left the cover behind. */
  async safeDelete(relPath: string | null | undefined): Promise<void> {
    if (!relPath || splitLibraryPath(relPath)[0] !== COVERS_DIR_NAME) return;
    try {
      const file = resolveLibraryFile(await libraryService.existingRoot(), relPath);
      if (file) await rm(file, { force: true });
    } catch (error) {
      logWarn("MAIN", `[covers] 旧封面清理失败（忽略）: ${relPath} ${errorMessage(error)}`);
    }
  }

  /** Older versions stored the path of the user's own file. That file is copied and stays where it is. */
  async migrateLegacyAbsPaths(): Promise<CoverMigrateSummary> {
    const counts = { migrated: 0, missing: 0, failed: 0 };
    const isDone = settingsService.get(SETTING_KEYS.coversLegacyMigrated) === "1";
    if (isDone || holdsHostCopy() || !(await isLibraryPresent())) return { ...counts, skipped: true };

    const { stores, categories } = listLegacyCovers();
    const covers = [
      ...stores.map(({ id, logo_path }) => ({ kind: "store" as const, id, path: logo_path })),
      ...categories.map(({ id, sample_path }) => ({ kind: "category" as const, id, path: sample_path })),
    ];
    for (const { kind, id, path } of covers) {
      // Windows' rule also knows the absolute paths of the other platforms.
      if (win32.isAbsolute(path)) counts[await this.migrateCover(kind, id, path)]++;
    }
    if (counts.failed === 0) settingsService.set(SETTING_KEYS.coversLegacyMigrated, "1");
    return { ...counts, skipped: false };
  }

  private async migrateCover(kind: CoverKind, id: number, path: string) {
    if (!(await pathExists(path))) return "missing";
    try {
      updateCoverPath(kind, id, await this.copy(path, kind, id));
      return "migrated";
    } catch (error) {
      logWarn(
        "MAIN",
        `[covers] ${kind === "store" ? "店铺" : "品类"} ${id} 封面迁移失败: ${errorMessage(error)}`,
      );
      return "failed";
    }
  }
}

export const coverService = new CoverService();

/** Covers on the library's drive would be given up as missing while that drive is unplugged. */
async function isLibraryPresent(): Promise<boolean> {
  return libraryService.isConfigured() && (await isRootPresent(libraryService.root()));
}
