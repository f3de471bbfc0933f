import { statfs } from "node:fs/promises";
import { join, parse, win32 } from "node:path";
import { isReallyInside } from "@main/services/lan-path-guard";
import { type SettingsService, settingsService } from "@main/services/settings";
import { AppError } from "@shared/errors";
import type { ScanFolderResult, ScannedCsv } from "@shared/types";
import { joinStoredPath, toStoredPath } from "./paths";
import { assertRootExists, rootAnswers } from "./root-presence";
import { scanDropped, scanImages } from "./scan";
import { readCsvFile, type ScanOptions } from "./scan-findings";

class LibraryNotConfiguredError extends AppError {
  constructor() {
    super("E_FS_NO_LIBRARY_ROOT", "尚未配置图库文件夹（设置 → 图库 → 图库位置）");
  }
}

/** Where the library lies, how its archive tree is laid out, and which images a folder holds. */
class LibraryService {
  constructor(private readonly settingsService: SettingsService) {}

  isConfigured(): boolean {
    return this.settingsService.getAll().libraryRoot !== "";
  }

  root(): string {
    if (!this.isConfigured()) throw new LibraryNotConfiguredError();
    return this.settingsService.getAll().libraryRoot;
  }

  /**
   * The root, for work that draws conclusions from a missing file or creates folders. With the library's
   * drive unplugged every file would look missing, and a new folder would start a second library.
   * Where nothing may be awaited, `assertRootExists` asks again.
   */
  async existingRoot(): Promise<string> {
    const root = this.root();
    await rootAnswers(root);
    assertRootExists(root);
    return root;
  }

  groupDir(storeCode: string, categoryCode: string, groupName: string): string {
    return join(this.root(), groupRelDir(storeCode, categoryCode, groupName));
  }

  relPath(storeCode: string, categoryCode: string, groupName: string, filename: string): string {
    return toStoredPath(join(groupRelDir(storeCode, categoryCode, groupName), filename));
  }

  /** Checks nothing. A path from the database or from a page goes through `resolveLibraryFile`. */
  absPath(relPath: string): string {
    return joinStoredPath(this.root(), relPath);
  }

  /** The root itself is not inside, and neither is a link that leads out. */
  isInsideLibrary(absPath: string): boolean {
    return isReallyInside(absPath, this.root());
  }

  scanImages(folder: string, options: ScanOptions = {}): Promise<ScanFolderResult> {
    return scanImages(folder, options);
  }

  scanDropped(paths: readonly string[], options: ScanOptions = {}): Promise<ScanFolderResult> {
    return scanDropped(paths, options);
  }

  /** A file that is too large or cannot be read is left out. */
  async readCsvByPaths(paths: readonly string[]): Promise<ScannedCsv[]> {
    const files = await Promise.all(paths.map(readCsvFile));
    return files.filter((file) => typeof file !== "string");
  }

  /** In bytes, on the volume that holds the path. */
  async freeSpace(path: string): Promise<number> {
    const { bavail, bsize } = await statfs(path);
    return bavail * bsize;
  }
}

function groupRelDir(storeCode: string, categoryCode: string, groupName: string): string {
  // Judged by Windows' rules everywhere, because stored paths are split on both separators.
  const isAbsolute = win32.isAbsolute(groupName) || parse(groupName).root !== "";
  const climbsOut = win32.normalize(groupName).split(win32.sep)[0] === "..";
  if (isAbsolute || climbsOut) {
    throw new AppError("E_PARAM", `分组名称不能用作文件夹名，请先重命名分组：${groupName}`);
  }
  return join(storeCode, categoryCode, groupName);
}

export const libraryService = new LibraryService(settingsService);
