import { randomBytes } from "node:crypto";
import { copyFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { basename, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { makeResizedCopy } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { dedupeService } from "@main/modules/dedupe";
import { readCandidates } from "@main/modules/dedupe/archive";
import { matchGallery } from "@main/modules/dedupe/gallery-match";
import { groupNearHashes } from "@main/modules/dedupe/near-hashes";
import { makePause } from "@main/modules/dedupe/pace";
import { DedupeTask } from "@main/modules/dedupe/task";
import { dbService } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { runWorkerPool, taskManager } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { buildBigLibrary, designVector } from "./big-library";
import { drawDesign, numbersBelow } from "./designs";
import { formatMs, heading, measure, report } from "./tools";

const cores = availableParallelism();
const TARGET = { storeId: 1, categoryId: 1 };

buildBigLibrary({ vectors: true, userDataDir: installTestShell().info.userDataDir });
settingsService.update({ libraryRoot: tempDir() });
await useTinyModel();

heading("Duplicate detection");
await reportHashes();
await reportArchiveMatch();
await reportSelfRun();

async function reportHashes(): Promise<void> {
  const hashes = numbersBelow(10_000).map(() => ({ hash: randomBytes(8).readBigUInt64BE() }));
  const run = await measure(() =>
    groupNearHashes(
      hashes,
      6,
      makePause(() => {}),
    ),
  );
  report("10,000 perceptual hashes", formatMs(run.totalMs), "aim: under 1 s");
  reportBlock(run);
}

async function reportArchiveMatch(): Promise<void> {
  // With one name for all categories, every store's images are candidates.
  dbService.connection.exec("UPDATE categories SET name = 'T恤' || printf('%*s', id, '')");
  const vectors = numbersBelow(1000).map((index) => ({
    meta: { path: `/${index}.png`, filename: `${index}.png`, width: 1, height: 1, fileSize: 1 },
    // Every tenth is in the archive already.
    vec: designVector(index % 10 === 0 ? 100 * index + 1 : 100_001 + index),
    space: { specVersion: "", modelIdentity: "" },
    fromCache: false,
  }));

  const run = await measure(
    () =>
      taskManager.submit({
        type: "dedupe",
        run: async (ctx) =>
          matchGallery(
            { vectors, digests: new Map() },
            await readCandidates(TARGET, ctx),
            TARGET,
            { hard: 0.92, gray: 0.85 },
            ctx,
          ),
      }).promise,
  );
  const { length } = run.result.conflicts;
  if (length !== 100) throw new Error(`${length} conflicts instead of 100`);
  report("1,000 new vectors against 100,000 archived ones", formatMs(run.totalMs), "aim: under 5 s");
  reportBlock(run);
}

async function reportSelfRun(): Promise<void> {
  const folder = tempDir();
  const pictures = await makeBatch(folder);
  const submit = () => taskManager.submit(new DedupeTask({ folder, mode: "self" }));
  await reportCancellation(submit);

  const atStart = processorMs();
  const limit = await measure(() =>
    runWorkerPool(cores + 2, pictures, (path) => thumbnailService.render(path)),
  );
  report(`1,000 designs of 1,000 to 4,500 pixels to thumbnails, ${cores} cores`, formatMs(limit.totalMs));
  const afterThumbnails = processorMs();
  const run = await measure(() => submit().promise);
  const processorRatio = (processorMs() - afterThumbnails) / (afterThumbnails - atStart);
  report("a self run over them, with the tiny model", formatMs(run.totalMs));
  for (const { stage, count, durationMs } of dedupeService.lastResultV2?.stages ?? []) {
    if (durationMs > 100) report(`  ${stage} (${count})`, formatMs(durationMs));
  }
  report("  groups that settled by themselves", `${dedupeService.lastResultV2?.autoProcessed} of 100`);
  report("  times the thumbnails", (run.totalMs / limit.totalMs).toFixed(1), "aim: at most 3.5");
  report("  in processor time, which other load distorts less", processorRatio.toFixed(1));
  reportBlock(run);
}

function processorMs(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

async function reportCancellation(
  submit: () => { taskId: string; promise: Promise<unknown> },
): Promise<void> {
  const { taskId, promise } = submit();
  while (!taskManager.get(taskId)?.progress?.message?.startsWith("CLIP")) await sleep(20);
  taskManager.cancel(taskId);
  const { totalMs } = await measure(() => promise.catch(() => {}));
  report("cancelling a self run while it embeds", formatMs(totalMs), "aim: under 1 s");
}

/** 900 different designs, 50 exact copies and 50 resized ones. */
async function makeBatch(folder: string): Promise<string[]> {
  const designs = await runWorkerPool(cores, numbersBelow(900), (seed) => drawDesign(folder, seed));
  const copies = await runWorkerPool(cores, designs.slice(0, 100), async (design, index) => {
    const copy = join(folder, `copy-${basename(design)}`);
    await (index < 50 ? copyFile(design, copy) : makeResizedCopy(design, copy));
    return copy;
  });
  return [...designs, ...copies];
}

function reportBlock({ longestBlockMs }: { longestBlockMs: number }): void {
  report("  longest block of the main thread", formatMs(longestBlockMs), "aim: under 50 ms");
}
