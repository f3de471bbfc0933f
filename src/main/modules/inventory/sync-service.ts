import { collectInSlices } from "@main/lib/time-slice";
import { assertLocalLibrary, holdsHostCopy } from "@main/services/connection-state";
import { ingestRepository } from "@main/services/ingest";
import { libraryService, sweepLeftovers } from "@main/services/library";
import { proxyService } from "@main/services/proxy";
import { settleInterruptedSwap } from "@main/services/swap";
import { type TaskContext, writeToLibrary } from "@main/services/task";
import type { SyncApplySummary, SyncReport, SyncResolutions, SyncStartupResult } from "@shared/types";
import { compareWithDisk } from "./compare";
import { takeOverEdits } from "./edits";
import { backfillVectors, repairThumbnails } from "./repair";
import { registerUnregistered, removeMissing, trashCopies, updateMoved } from "./resolutions";
import { adoptDiskSpelling } from "./spelling";
import { findNewlyMissingFolders } from "./start-check";
import { collectDiskFiles } from "./walk";

/**
 * The inventory: reconciles the library folder with the database. It refuses to work on the copy of a
 * host's records, which describe another machine's disk: every design would seem to be missing.
 */
class SyncService {
  /** Of the last scan that finished. */
  lastReport: SyncReport | null = null;

  async startupCheck(): Promise<SyncStartupResult> {
    const hasOwnLibrary = !holdsHostCopy() && libraryService.isConfigured();
    const anomalies = hasOwnLibrary ? await findNewlyMissingFolders() : [];
    return { ok: anomalies.length === 0, anomalies };
  }

  async fullScan(ctx: TaskContext): Promise<SyncReport> {
    assertLocalLibrary();
    const root = await libraryService.existingRoot();
    // Its steps count different things, and none of them is a design left out.
    ctx.completed(0, 0);
    ctx.progress(0, 100, "查看图库文件夹…");
    await settleInterruptedSwap();
    const { records, edited, away, ...differences } = await compareLibrary(root, ctx);
    const edits = await takeOverEdits(root, edited, ctx);
    const vectors = await backfillVectors(root, away, ctx);
    const inPlace = records.filter(({ id }) => !away.has(id));
    const thumbsRepaired = await repairThumbnails(root, inPlace, ctx);
    // A drive that went away meanwhile has hidden its files, and all would seem well.
    await libraryService.existingRoot();
    await sweepLeftovers(root);
    await proxyService.sweep(root, (hashStart) => ingestRepository.hasHashFrom(hashStart));
    return {
      archivedCount: records.length,
      ...differences,
      ...edits,
      ...vectors,
      thumbsRepaired,
      scannedAt: new Date().toISOString(),
    };
  }

  /** The designs whose picture is nowhere in the library. One renamed or edited by hand is still there. */
  async findMissing(ctx: TaskContext): Promise<Set<number>> {
    const { missing } = await compareLibrary(await libraryService.existingRoot(), ctx);
    return new Set(missing.map(({ imageId }) => imageId));
  }

  /** The report behind the choices may be hours old, so each one is checked against the disk again. */
  applyResolutions(resolutions: SyncResolutions): Promise<SyncApplySummary> {
    return writeToLibrary(async () => {
      await settleInterruptedSwap();
      const removed = await removeMissing(resolutions.removeMissing);
      const updated = await updateMoved(resolutions.updateMoved, this.lastReport?.moved ?? []);
      const registrations = await registerUnregistered(resolutions.registerUnregistered);
      const { trashed, failed } = await trashCopies(resolutions.trashCopies ?? []);
      return { removed, updated, trashed, ...registrations, failed: [...registrations.failed, ...failed] };
    });
  }
}

async function compareLibrary(root: string, ctx: TaskContext) {
  const disk = await collectDiskFiles(root, ctx);
  const records = await collectInSlices(ingestRepository.listAllImagesLite());
  await adoptDiskSpelling(root, records, disk);
  return { records, ...(await compareWithDisk(root, records, disk, ctx)) };
}

export const syncService = new SyncService();
