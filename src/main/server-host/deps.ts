import { randomUUID } from "node:crypto";
import { assertOwnRecords } from "@main/services/connection-state";
import { dbService } from "@main/services/db";
import { embeddingService, getStoredSpace } from "@main/services/embedding";
import { configureLanPathGuard, isReallyInside, withLanPathGuard } from "@main/services/lan-path-guard";
import { libraryService } from "@main/services/library";
import { getLibraryGeneration } from "@main/services/library-generation";
import { describeError, logError, logWarn } from "@main/services/logger";
import { settingsService } from "@main/services/settings";
import { stageRoot } from "@main/services/staging";
import { vectorStore } from "@main/services/vector";
import type { ServerAppDeps } from "@server/index";
import { SETTING_KEYS } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import { shell } from "@shell/index";
import { encodeSnapshot } from "./encode-snapshot";
import { listStageFiles, resolveLibraryFile, writeStageFile } from "./files";
import { invokeHandlers } from "./handlers";

configureLanPathGuard(() => {
  const roots = [stageRoot(), shell.info.tempDir, shell.info.userDataDir, getLibraryRoot()];
  return roots.filter((root) => root !== null);
}, isApplicationData);

export function serverAppDeps(): ServerAppDeps {
  return {
    appVersion: shell.info.version,
    getToken: tokenIfAny,
    getLibraryRoot,
    // A library that has only ever known one model has nothing stored.
    getVectorSpace: async () => getStoredSpace() ?? (await embeddingService.loadedSpace()) ?? undefined,
    resolveLibraryFile,
    invokeHandlers: withLanPathGuard(invokeHandlers()),
    writeStageFile,
    listStageFiles,
    exportDbSnapshot: () => ofOwnLibrary(() => dbService.readSnapshot(encodeSnapshot)),
    getDataGeneration: getLibraryGeneration,
    exportVectorPage: (offset, limit) =>
      ofOwnLibrary(() => ({ items: vectorStore.exportPage(offset, limit), total: vectorStore.count() })),
    onInvokeError(channel, error) {
      const { message, stack } = describeError(error);
      logError("MAIN", `[lan-server] 远程调用 ${channel} 失败: ${message}`, stack);
    },
    onUploadError(operation, error) {
      logWarn("MAIN", `[lan-server] staging ${operation} 失败: ${errorMessage(error)}`);
    },
  };
}

/** Made on first use and then kept, so that partners need to be given it only once. */
export function getToken(): string {
  const stored = settingsService.getSecret(SETTING_KEYS.serverModeToken);
  if (stored) return stored;
  const token = randomUUID().replaceAll("-", "");
  settingsService.setSecret(SETTING_KEYS.serverModeToken, token);
  return token;
}

/** Beside the database a mere name has a meaning: a journal, or an order to empty the tables at the next start. */
function isApplicationData(path: string): boolean {
  const { userDataDir, tempDir } = shell.info;
  const isTemporary = isReallyInside(tempDir, userDataDir) && isReallyInside(path, tempDir);
  return isReallyInside(path, userDataDir) && !isTemporary;
}

/** A host that has itself joined another would pass on that one's records, with its own files under them. */
function ofOwnLibrary<T>(read: () => T): T {
  assertOwnRecords();
  return read();
}

function tokenIfAny(): string | null {
  try {
    return getToken();
  } catch {
    return null;
  }
}

function getLibraryRoot(): string | null {
  return libraryService.isConfigured() ? libraryService.root() : null;
}
