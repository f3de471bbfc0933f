/*
 * Makes 240 pictures in a temporary folder and prints how fast they are hashed, reduced to
 * thumbnails and turned into proxies. Each batch goes through the worker pool inside one
 * measurement, which yields the rate, the cores kept busy and the longest block of the main
 * thread. The batches share the folder, and the last relies on what the one before it has left
 * there.
 */
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { makeImage } from "@kit/images";
import { tempDir } from "@kit/temp";
import { computePHash, hashService } from "@main/services/hash";
import { proxyService } from "@main/services/proxy";
import { runWorkerPool } from "@main/services/task";
import { thumbnailService } from "@main/services/thumbnail";
import { formatMs, heading, measure, report } from "./tools";

const PICTURE_COUNT = 240;
const cores = availableParallelism();
const root = tempDir();

const seeds = Array.from({ length: PICTURE_COUNT }, (_, seed) => seed);
const pictures = await runWorkerPool(cores, seeds, (seed) => {
  const extension = ["png", "jpg", "png", "jpg", "webp"][seed % 5];
  // Eight widths and five places in the list of formats have no common factor, so each format
  // comes in each width.
  const width = 1000 + 500 * (seed % 8);
  return makeImage(join(root, `${seed}.${extension}`), { seed, width, alpha: seed % 5 === 0 });
});

heading(`Pictures, ${PICTURE_COUNT} of 1,000 to 4,500 pixels on ${cores} cores`);
await reportBatch("content hash and thumbnail", async (path, index) => {
  await hashService.sha256(path);
  await thumbnailService.generate(path, thumbnailService.thumbPath(root, "A", "T", `${index}`));
});
await reportBatch("perceptual hash", computePHash);
await reportBatch("proxy, new", (path) => proxyService.ensure(root, path));
// Must follow the line above, whose proxies it finds again.
await reportBatch("proxy, known", (path) => proxyService.ensure(root, path));

async function reportBatch(
  what: string,
  work: (path: string, index: number) => Promise<unknown>,
): Promise<void> {
  const before = process.cpuUsage();
  // Two more than there are cores, because some of them are always waiting for the disk.
  const { totalMs, longestBlockMs } = await measure(() => runWorkerPool(cores + 2, pictures, work));
  const { user, system } = process.cpuUsage(before);

  report(what, `${Math.round((PICTURE_COUNT / totalMs) * 1000)} a second`);
  // The processor time is in microseconds: 8,000,000 of them within 2,000 ms make 4.0 cores.
  report("  cores kept busy", `${((user + system) / 1000 / totalMs).toFixed(1)} of ${cores}`);
  report("  longest block of the main thread", formatMs(longestBlockMs), "aim: under 50 ms");
}
