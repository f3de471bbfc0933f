/** What the main process is made of, as ordered lists: a new feature adds its lines here. */

import { errorMessage, isDiskFull } from "@shared/errors";
import { shell } from "@shell/index";
import { patiently } from "./lib/patience";
import { registerCommonIpc, registerLoggerIpc } from "./modules/common";
import { registerCompressIpc } from "./modules/compress";
import { convertService, registerConvertIpc } from "./modules/convert";
import { registerDedupeIpc } from "./modules/dedupe";
import { registerDemoIpc } from "./modules/demo";
import { registerEmbeddingIpc, resumeRebuild } from "./modules/embedding";
import { coverService, registerGalleryIpc } from "./modules/gallery";
import { registerImportIpc } from "./modules/import";
import { discardUnpackedPackages, registerInfringementIpc } from "./modules/infringement";
import { registerInventoryIpc } from "./modules/inventory";
import { registerLabelIpc } from "./modules/labels";
import { registerPlacementsIpc } from "./modules/placements";
import { purgeRemoveBgLeftovers, registerRemoveBgIpc } from "./modules/removebg";
import { registerSegmentIpc } from "./modules/segment";
import { registerSuperResIpc } from "./modules/superres";
import { registerTrashIpc } from "./modules/trash";
import { registerWorkflowIpc, workflowEngine } from "./modules/workflow";
import {
  closeRemoteConnection,
  initRemoteConnection,
  recallHostCopy,
  registerRemoteIpc,
} from "./remote-connection";
import { applyServerModeSettings, reopenReviews, stampOpenReviews, stopServer } from "./server-host";
import { dbService } from "./services/db";
import { embeddingService } from "./services/embedding";
import { writeFailure } from "./services/fs-guard";
import { closeLibrary, openLibrary } from "./services/library";
import { logInfo, logWarn } from "./services/logger";
import { purgeUnfinishedDownloads } from "./services/model-download";
import { stopModelThreads } from "./services/onnx";
import { removeBgService } from "./services/removebg";
import { segmentService } from "./services/segment";
import { purgeTempArtifacts, startTempSweeper, stopTempSweeper } from "./services/staging";
import { superResService } from "./services/superres";
import { settleSwapAtStart } from "./services/swap";
import { taskManager, wireTaskEvents } from "./services/task";
import { registerUpdaterIpc } from "./services/updater";
import { rememberLastCodes } from "./services/used-codes";

/**
 * May return a promise or nothing. The loops over START_UP and SHUTDOWN await the result, so both
 * kinds can stand in one list.
 */
type Step = () => unknown;

interface ModelService {
  /** Never fails: a model that cannot load leaves its capability unavailable. */
  init(): Promise<unknown>;
  dispose(): Promise<unknown>;
}

/**
 * Loaded one after another in this order, but disposed all at once.
 */
const MODEL_SERVICES: ModelService[] = [embeddingService, superResService, removeBgService, segmentService];

/**
 * These are called without being awaited, so a group has to finish registering before it returns;
 * the rejection of a promise would go unnoticed by the start-up.
 */
const CHANNEL_GROUPS: Step[] = [
  registerCommonIpc,
  registerGalleryIpc,
  registerPlacementsIpc,
  registerLabelIpc,
  registerEmbeddingIpc,
  registerImportIpc,
  registerDemoIpc,
  registerDedupeIpc,
  registerTrashIpc,
  registerInventoryIpc,
  registerInfringementIpc,
  registerConvertIpc,
  registerSuperResIpc,
  registerCompressIpc,
  registerRemoveBgIpc,
  registerSegmentIpc,
  registerWorkflowIpc,
  registerRemoteIpc,
  registerLoggerIpc,
  registerUpdaterIpc,
];

/** An error that a step does not absorb ends the start-up. */
const START_UP: Step[] = [
  reopenReviews,
  purgeTempArtifacts,
  () => startTempSweeper(endIdleWork),
  openDatabase,
  recallHostCopy,
  openLibrary,
  () => patiently(settleSwapAtStart()),
  () => patiently(rememberLastCodes()),
  migrateCovers,
  purgeRemoveBgLeftovers,
  purgeUnfinishedDownloads,
  loadModels,
  registerChannels,
  markInterruptedTasks,
  () => workflowEngine.recoverUnfinishedRuns(),
  applyServerModeSettings,
  initRemoteConnection,
  resumeRebuild,
];

/**
 * The lane is drained before the models and the database go, because a running task uses them. One that has not
 * ended by then may wait for a silent drive for minutes, and a model for its picture.
 */
const SHUTDOWN: Step[] = [
  () => workflowEngine.stop(),
  closeRemoteConnection,
  stopTempSweeper,
  stopServer,
  stampOpenReviews,
  () => taskManager.drain(),
  () => patiently(releaseModels()),
  () => patiently(rememberLastCodes()),
  closeLibrary,
  () => dbService.finishReads(),
  () => dbService.close(),
  discardUnpackedPackages,
];

/**
 * Runs the steps strictly in order, each one waiting for the one before. The first error skips all
 * later steps and reaches runApplication, which shows it and asks to quit. The window opens only
 * after this completes, so the channels are registered before the page can call them.
 */
export async function bootstrap(): Promise<void> {
  for (const step of START_UP) await step();
}

/**
 * Handed to the temp sweeper as its callback. The idle limit applies only to the conversion
 * sessions; open reviews are stamped whatever their age, as they are once more at shutdown.
 */
function endIdleWork(maxIdleMs: number): void {
  convertService.sweepStaleSessions(maxIdleMs);
  stampOpenReviews();
}

/**
 * Holds the promise and not a mere flag, so that a later caller waits for the same run and
 * receives the same error.
 */
let shutdownCompletion: Promise<void> | undefined;

/** The steps run once, however often this is called. */
export function shutdown(): Promise<void> {
  shutdownCompletion ??= runEvery(SHUTDOWN);
  return shutdownCompletion;
}

function openDatabase(): void {
  const { userDataDir } = shell.info;
  try {
    dbService.init(userDataDir);
  } catch (error) {
    // A full disk is reported as a write failure that names the data folder; any other error
    // passes on unchanged. Both end the start-up, since nothing here absorbs them.
    throw isDiskFull(error) ? writeFailure(error, userDataDir, "数据目录") : error;
  }
  logInfo("MAIN", `[bootstrap] 数据库就绪: ${dbService.path}`);
}

/**
 * Absorbs its own errors, so covers that could not be migrated do not keep the application from
 * starting.
 */
async function migrateCovers(): Promise<void> {
  try {
    const { migrated, missing, failed } = await coverService.migrateLegacyAbsPaths();
    // Stays silent when there was nothing to do. With 3 migrated, 1 missing and 0 failed the sum
    // is 4, and the line is logged.
    if (migrated + missing + failed === 0) return;
    logInfo("MAIN", `[bootstrap] 封面迁移: 已入库 ${migrated}，源文件缺失 ${missing}，失败 ${failed}`);
  } catch (error) {
    logWarn("MAIN", `[bootstrap] 封面迁移异常（下次启动重试）: ${errorMessage(error)}`);
  }
}

async function loadModels(): Promise<void> {
  for (const service of MODEL_SERVICES) await service.init();
}

function registerChannels(): void {
  for (const register of CHANNEL_GROUPS) register();
  wireTaskEvents();
  logInfo("MAIN", "[bootstrap] IPC 注册完成");
}

function markInterruptedTasks(): void {
  // START_UP places this before the recovery of workflow runs, so a task which that recovery
  // starts is not yet there to be marked as interrupted.
  const { length } = taskManager.markStaleRuns();
  if (length > 0) logWarn("MAIN", `[bootstrap] 发现 ${length} 个上次未完成的任务，已标记中断`);
}

async function releaseModels(): Promise<void> {
  // One failing dispose neither stops the others nor skips the next line. The threads are stopped
  // only after every dispose has settled.
  await Promise.allSettled(MODEL_SERVICES.map((service) => service.dispose()));
  await stopModelThreads();
}

/** A failing step does not keep the later ones from running; its error is thrown at the end. */
async function runEvery(steps: Step[]): Promise<void> {
  const errors: unknown[] = [];
  for (const step of steps) {
    try {
      // Awaiting inside the try catches a rejected promise as well as a direct throw.
      await step();
    } catch (error) {
      errors.push(error);
    }
  }
  // Only the first error is passed on. If the third and fifth of the twelve shutdown steps fail,
  // all twelve still run and the error of the third is thrown; runApplication logs it as a warning
  // and exits.
  if (errors.length > 0) throw errors[0];
}
