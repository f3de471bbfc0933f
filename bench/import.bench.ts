// With BENCH_VISION_MODEL set to a vision model's file, the import is also measured against that model alone.
import { appendFile, copyFile, readFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { basename, join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { useTinyModel } from "@kit/models";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { ImportTask } from "@main/modules/import";
import { dbService } from "@main/services/db";
import { loadClipModel } from "@main/services/embedding/local/clip-model";
import { hashService } from "@main/services/hash";
import { runWorkerPool, taskManager } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { drawDesign, numbersBelow } from "./designs";
import { formatMs, heading, type Measurement, measure, report } from "./tools";

/**
 * Also the divisor of the rates and the count an import must reach, so the three stay in step.
 */
const PICTURE_COUNT = 1000;
/** Every size in every format. The pictures are copies of these, each with a few bytes of its own. */
const DESIGN_COUNT = 40;
const cores = availableParallelism();

const folder = tempDir();
const pictures = await makePictures();
installTestShell();
// One group for each of the imports below, the third of which runs only when a model file is
// given.
openTestDb({ groups: [{ id: 1 }, { id: 2, code: "CAT" }, { id: 3, code: "DOG" }] });
useLibraryRoot();

heading(`Import of 1,000 designs of 1,000 to 4,500 pixels on ${cores} cores`);
report("read, hashed and copied", perSecond(await measureBareWork(false)));
const limit = await measureBareWork(true);
report("the limit: read, hashed, copied and shrunk to a thumbnail", perSecond(limit));

await reportImport("the import", 1, limit, "aim: 80 %");
await useTinyModel();
await reportImport("the import with the tiny model", 2, limit, "aim: 50 %");

const modelPath = process.env.BENCH_VISION_MODEL;
if (modelPath) {
  // The model is measured before the import starts using it, so the two do not compete for the
  // processor.
  const modelLimit = await measureModelAlone(modelPath);
  report("the limit: the given model alone", perSecond(modelLimit));
  await useTinyModel({ vision: await readFile(modelPath) });
  await reportImport("the import with the given model", 3, modelLimit, "aim: 90 %");
}

/**
 * Imports the shared folder into the given group and reports its rate, its share of the limit and
 * the longest block. The hashes of earlier rows are overwritten with their ids, which are unique
 * and match no file's hash. On the first call there are no imported rows to change.
 */
async function reportImport(
  what: string,
  groupId: number,
  limit: Measurement<unknown>,
  aim: string,
): Promise<void> {
  // Or every picture would be skipped as a duplicate of an earlier import's.
  dbService.connection.exec("UPDATE images SET file_hash = id");
  const task = new ImportTask({ folder, storeId: 1, categoryId: 1, groupId });
  const run = await measure(() => taskManager.submit(task).promise);
  const { imported, thumbFailed, failed } = run.result;
  // An import that skipped or failed on some pictures would finish sooner and look faster than it
  // is.
  if (imported !== PICTURE_COUNT || thumbFailed || failed.length > 0)
    throw new Error("The import was not whole");
  report(what, perSecond(run));
  // Both runs handle the same number of pictures, so the ratio of times is the ratio of rates: a
  // limit of 40 s against an import of 50 s gives 80 %.
  report("  of the limit", `${Math.round((100 * limit.totalMs) / run.totalMs)} %`, aim);
  report("  longest block of the main thread", formatMs(run.longestBlockMs), "aim: under 50 ms");
}

/**
 * Does the import's file work without its bookkeeping: hash, copy and, on request, a thumbnail
 * made from the copy. Each call copies into a fresh folder, so the runs do not overwrite each
 * other's files.
 */
function measureBareWork(withThumbnails: boolean) {
  const target = tempDir();
  // Two more than there are cores, because some of them are always waiting for the disk.
  return measure(() =>
    runWorkerPool(cores + 2, pictures, async (path) => {
      const copy = join(target, basename(path));
      await hashService.sha256(path);
      await copyFile(path, copy);
      if (withThumbnails) await thumbnailService.generate(copy, `${copy}.webp`);
    }),
  );
}

/**
 * Feeds the model one blank picture of 224 × 224 again and again, so that neither decoding nor
 * disk is in the figure. The first run is not timed, as it may include one-off preparation.
 */
async function measureModelAlone(path: string) {
  const model = await loadClipModel(path);
  const feeds = { [model.inputNames[0]!]: { data: new Float32Array(3 * 224 * 224), dims: [1, 3, 224, 224] } };
  await model.run(feeds);
  // The pool is given the pictures just for their number; the paths are ignored. That makes one
  // inference per picture, at most two at a time, and perSecond holds here too.
  const run = await measure(() => runWorkerPool(2, pictures, () => model.run(feeds)));
  await model.release();
  return run;
}

/**
 * For 1,000 pictures in 20,000 ms this gives 50 a second.
 */
function perSecond({ totalMs }: Measurement<unknown>): string {
  return `${Math.round((PICTURE_COUNT / totalMs) * 1000)} a second`;
}

/**
 * Draws 40 designs and copies them in turn until there are 1,000 files, 25 from each design.
 * Picture 85 is a copy of design 5, since 85 % 40 = 5.
 */
async function makePictures(): Promise<string[]> {
  const designFolder = tempDir();
  const designs = await runWorkerPool(cores, numbersBelow(DESIGN_COUNT), (seed) =>
    drawDesign(designFolder, seed),
  );
  return runWorkerPool(cores, numbersBelow(PICTURE_COUNT), async (number) => {
    const design = designs[number % DESIGN_COUNT]!;
    const path = join(folder, `${number}-${basename(design)}`);
    await copyFile(design, path);
    // The number behind the image data leaves the picture as it is but gives the file a hash of
    // its own; otherwise the copies of one design would count as duplicates.
    await appendFile(path, String(number));
    return path;
  });
}
