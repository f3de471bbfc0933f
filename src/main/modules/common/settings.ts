import { ipcEvents } from "@main/ipc";
import { pathExists } from "@main/lib/files";
import { autoRebuildIfStale } from "@main/modules/embedding";
import { applyServerModeSettings } from "@main/server-host";
import { announceCapabilities } from "@main/services/capabilities";
import { connectionState } from "@main/services/connection-state";
import { embeddingService } from "@main/services/embedding";
import { fsGuardService } from "@main/services/fs-guard";
import { isRootPresent, markChosenRoot, openLibrary } from "@main/services/library";
import { describeError, logError } from "@main/services/logger";
import { removeBgService } from "@main/services/removebg";
import { settingsService } from "@main/services/settings";
import { superResService } from "@main/services/superres";
import { taskManager } from "@main/services/task";
import type { IpcData } from "@shared/ipc";
import type { AppSettings, SettingsPatch } from "@shared/types";

interface SideEffect {
  /** It runs when the patch carries one of these, changed or not. */
  fields: readonly (keyof SettingsPatch)[];
  apply(): unknown;
  /** What the log says when it fails. */
  failure: string;
}

/** Not `embeddingModelId`: the model tier is switched through a channel of its own. */
const EMBEDDING_FIELDS = ["embeddingProvider", "embeddingCloudConfigs", "embeddingModelPath"] as const;
const SUPERRES_FIELDS = [
  "superresProvider",
  "superresCloudConfigs",
  "superresModelPath",
  "superresDevice",
] as const;

/** In the order in which they run. */
const SIDE_EFFECTS: readonly SideEffect[] = [
  {
    fields: ["libraryRoot"],
    apply: () => markChosenRoot(settingsService.getAll().libraryRoot).then(openLibrary),
    failure: "初始化图库文件夹失败",
  },
  { fields: EMBEDDING_FIELDS, apply: () => embeddingService.reload(), failure: "重载模型失败" },
  { fields: SUPERRES_FIELDS, apply: () => superResService.reload(), failure: "重载模型失败" },
  {
    fields: [...EMBEDDING_FIELDS, ...SUPERRES_FIELDS],
    apply: announceCapabilities,
    failure: "发送模型状态失败",
  },
  {
    fields: EMBEDDING_FIELDS,
    apply: () => autoRebuildIfStale("嵌入模型设置变更"),
    failure: "自动重建图库向量失败",
  },
  { fields: ["removebgModelPath"], apply: () => removeBgService.reload(), failure: "重载去背景模型失败" },
  {
    fields: ["serverModeEnabled", "serverModePort"],
    apply: applyServerModeSettings,
    failure: "应用服务模式设置失败",
  },
];

/** A refused patch changes nothing. A stored one stands, and is announced, whatever its side effects do. */
export async function changeSettings(patch: SettingsPatch): Promise<AppSettings> {
  if (patch.libraryRoot === undefined) return storeAndApply(patch);
  if (patch.libraryRoot) await assertWritableIfThere(patch.libraryRoot);
  // An import that runs would find neither its folders nor its copies in another library.
  return taskManager.runExclusively(() => storeAndApply(patch));
}

function storeAndApply(patch: SettingsPatch): Promise<AppSettings> {
  settingsService.update(patch);
  return applyAndAnnounce(patch);
}

/** For keys that were out of reach when the models were loaded and the pages asked. */
export async function applyCredentials(): Promise<void> {
  const { embeddingCloudConfigs, superresCloudConfigs } = settingsService.getAll();
  await applyOrLog({
    apply: () => applyAndAnnounce({ embeddingCloudConfigs, superresCloudConfigs }),
    failure: "恢复可读的密钥未能生效",
  });
}

async function applyAndAnnounce(patch: SettingsPatch): Promise<AppSettings> {
  for (const effect of SIDE_EFFECTS) {
    if (effect.fields.some((field) => patch[field] !== undefined)) await applyOrLog(effect);
  }

  // Read afresh: a model takes seconds to reload, and the pages must not lose a change made meanwhile.
  const settings = settingsService.getAll();
  ipcEvents.emit("settings:changed", settings);
  return settings;
}

export async function libraryStatus(): Promise<IpcData<"library:status">> {
  const root = settingsService.getAll().libraryRoot;
  const configured = root !== "";
  const openOn = connectionState.libraryOpenOn ?? undefined;
  return { configured, exists: configured && (await isRootPresent(root)), root, openOn };
}

/** A Mac can only read a Windows disk, and every import would fail. */
async function assertWritableIfThere(libraryRoot: string): Promise<void> {
  if (await pathExists(libraryRoot)) await fsGuardService.ensureOutputWritable(libraryRoot, "图库文件夹");
}

async function applyOrLog({ apply, failure }: Omit<SideEffect, "fields">): Promise<void> {
  try {
    await apply();
  } catch (error) {
    const { message, stack } = describeError(error);
    logError("MAIN", `[settings] ${failure}: ${message}`, stack);
  }
}
