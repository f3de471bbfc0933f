/*
 * Times duplicate detection from its parts up to whole runs: grouping of hashes, matching of
 * vectors against the archive, then a self run over a folder of real pictures. The parts share one
 * library with vectors, and `reportSeries` overwrites some of them. `match` feeds ready-made
 * vectors through the task manager and needs no pictures, while the self run goes through
 * `DedupeTask` and is set against bare thumbnail rendering of the same files.
 */
import { randomBytes } from "node:crypto";
import { copyFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { basename, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { makeResizedCopy } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { normalize, randomVector } from "@kit/vectors";
import { workAhead } from "@main/lib/work-ahead";
import { dedupeService } from "@main/modules/dedupe";
import { readCandidates } from "@main/modules/dedupe/archive";
import { matchGallery } from "@main/modules/dedupe/gallery-match";
import { groupNearHashes } from "@main/modules/dedupe/near-hashes";
import { makePause } from "@main/modules/dedupe/pace";
import { PixelComparer } from "@main/modules/dedupe/same-pixels";
import { DedupeTask } from "@main/modules/dedupe/task";
import { dbService } from "@main/services/db";
import { settingsService } from "@main/services/settings";
import { runWorkerPool, taskManager } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { vectorStore } from "@main/services/vector";
import { inMiB } from "@shared/bytes";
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
// Must run before `reportSeries`, which replaces the vectors of images 1 to 5,000: five of the
// hundred matches expected here, such as image 1,001, lie in that range.
await reportArchiveMatch();
await reportSeries();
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

/**
 * Index 10 gives the vector of image 1,001, which is in the archive; index 11 gives that of
 * 100,012, beyond the last image. The indexes divisible by ten, from 0 to 990, make the 100
 * conflicts that the check expects.
 */
async function reportArchiveMatch(): Promise<void> {
  // With one name for all categories, every store's images are candidates.
  dbService.connection.exec("UPDATE categories SET name = 'T恤' || printf('%*s', id, '')");
  // Every tenth is in the archive already.
  const vectors = numbersBelow(1000).map((index) =>
    designVector(index % 10 === 0 ? 100 * index + 1 : 100_001 + index),
  );

  const run = await measure(() => match(vectors));
  const { length } = run.result.conflicts;
  if (length !== 100) throw new Error(`${length} conflicts instead of 100`);
  report("1,000 new vectors against 100,000 archived ones", formatMs(run.totalMs), "aim: under 5 s");
  reportBlock(run);
}

/** A shop that sells one layout with thousands of slogans. */
async function reportSeries(): Promise<void> {
  // A slogan is design 7 with a random part of its own. New ones use ids from 10,000 on and
  // archived ones 0 to 4,999, so the two sets share no id.
  const slogan = (id: number) =>
    normalize(designVector(7).map((x, i) => x + 0.3 * (randomVector(id)[i] ?? 0)));
  const vectors = numbersBelow(100).map((index) => slogan(10_000 + index));
  // The same new vectors are matched twice, first while images 1 to 5,000 still have different
  // designs, so that the two times can be compared.
  const different = await measure(() => match(vectors, 5000));
  vectorStore.bulkUpsert(numbersBelow(5000).map((index) => ({ imageId: index + 1, vec: slogan(index) })));
  const alike = await measure(() => match(vectors, 5000));

  // Without a conflict the default gives a null group, and the check below throws its own message.
  const [{ group } = { group: null }] = alike.result.conflicts;
  if (group?.hitCount !== 5000) throw new Error(`${group?.hitCount} look-alikes instead of 5,000`);
  report("100 new vectors against 5,000 different designs", formatMs(different.totalMs));
  report("  against 5,000 look-alikes", formatMs(alike.totalMs), "aim: under twice that");
  report("  its result, as the page gets it", `${inMiB(JSON.stringify(alike.result).length, 1)} MB`);
  reportBlock(alike);
}

/** With the archived images of the target, or the first of them. */
function match(vectors: Float32Array[], candidateCount?: number) {
  const space = { specVersion: "", modelIdentity: "" };
  const scanned = vectors.map((vec, index) => ({
    meta: { path: `/${index}.png`, filename: `${index}.png`, width: 1, height: 1, fileSize: 1 },
    vec,
    space,
    fromCache: false,
  }));
  return taskManager.submit({
    type: "dedupe",
    run: async (ctx) => {
      // Reading the candidates is part of the task and so of the time. Without a count `slice`
      // keeps them all.
      const candidates = [...(await readCandidates(TARGET, ctx))].slice(0, candidateCount);
      const news = { vectors: scanned, digests: new Map() };
      return matchGallery(news, new Map(candidates), TARGET, { hard: 0.92, gray: 0.85 }, ctx);
    },
  }).promise;
}

async function reportSelfRun(): Promise<void> {
  const folder = tempDir();
  const pictures = await makeBatch(folder);
  const submit = () => taskManager.submit(new DedupeTask({ folder, mode: "self" }));
  await reportCancellation(submit);

  // Taken after the pictures are drawn and the cancelled run has settled, so that neither counts
  // as thumbnail work.
  const atStart = processorMs();
  const limit = await measure(() =>
    runWorkerPool(cores + 2, pictures, (path) => thumbnailService.render(path)),
  );
  report(`1,000 designs of 1,000 to 4,500 pixels to thumbnails, ${cores} cores`, formatMs(limit.totalMs));
  const afterThumbnails = processorMs();
  const run = await measure(() => submit().promise);
  // Must be worked out before the pixel checks, which would add to it. With 10 s at the start, 50
  // s after the thumbnails and 150 s now, it is 100 / 40 = 2.5.
  const processorRatio = (processorMs() - afterThumbnails) / (afterThumbnails - atStart);
  report("a self run over them, with the tiny model", formatMs(run.totalMs));
  for (const { stage, count, durationMs } of dedupeService.lastResultV2?.stages ?? []) {
    if (durationMs > 100) report(`  ${stage} (${count})`, formatMs(durationMs));
  }
  report("  groups that settled by themselves", `${dedupeService.lastResultV2?.autoProcessed} of 100`);
  await reportPixelChecks(pictures);
  report("  times the thumbnails", (run.totalMs / limit.totalMs).toFixed(1), "aim: at most 3.5");
  report("  in processor time, which other load distorts less", processorRatio.toFixed(1));
  reportBlock(run);
}

async function reportPixelChecks(pictures: string[]): Promise<void> {
  // `makeBatch` puts the copies behind the 900 designs: the resized copy of design 50 is at 950,
  // that of design 99 at 999.
  const pairs = pictures
    .slice(50, 100)
    .map((design, index) => [design, pictures[950 + index] ?? ""] as const);
  const comparer = new PixelComparer();
  const run = await measure(async () => {
    const areSame = ([design, copy]: (typeof pairs)[number]) => comparer.areSame(design, copy);
    for await (const { prepared } of workAhead(pairs, areSame)) await prepared;
  });
  report("  of that, the pixel checks of its 50 resized copies", formatMs(run.totalMs), "aim: under 4 s");
}

function processorMs(): number {
  // These are microseconds over all threads of the process, so the sum can grow faster than the
  // clock.
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

async function reportCancellation(
  submit: () => { taskId: string; promise: Promise<unknown> },
): Promise<void> {
  const { taskId, promise } = submit();
  // Recognises the embedding stage by the start of its progress message; if that text changes, it
  // must change here too, or the loop goes on.
  while (!taskManager.get(taskId)?.progress?.message?.startsWith("识别 ")) await sleep(20);
  taskManager.cancel(taskId);
  // The clock starts after the request to cancel. A rejection is the expected end here, not a
  // failure.
  const { totalMs } = await measure(() => promise.catch(() => {}));
  report("cancelling a self run while it embeds", formatMs(totalMs), "aim: under 1 s");
}

/** 900 different designs, 50 exact copies and 50 resized ones. */
async function makeBatch(folder: string): Promise<string[]> {
  const designs = await runWorkerPool(cores, numbersBelow(900), (seed) => drawDesign(folder, seed));
  // Starts only when the designs are on disk, as it reads them. The seed in a design's name keeps
  // the names of the copies apart.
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
