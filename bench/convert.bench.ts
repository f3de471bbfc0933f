/*
 * Times the export of boards from one painted design that is linked into a folder a hundred times.
 * Single boards come first, with edits to scale, rotation or bleed, along with their peak memory;
 * then all boards as PNG and as JPEG, set against plain decoding and encoding of the same files.
 * `runExport` serves both and gives the session its items before each task.
 */
import { link, rm } from "node:fs/promises";
import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { makeImage } from "@kit/images";
import { installTestShell } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import { ConvertExportTask, convertService } from "@main/modules/convert";
import { ZERO_BLEED } from "@shared/constants";
import type { BoardItem, ConvertExportParams } from "@shared/types";
import { formatMs, heading, measure, report } from "./tools";

const BOARD_COUNT = 100;
const BARE_COUNT = 10;
const TARGET = { width: 4500, height: 5400 };

installTestShell();
openTestDb();
const folder = tempDir();
const outputDir = tempDir();
const design = await drawDesign();
for (let n = 0; n < BOARD_COUNT; n++) await link(design, join(folder, `${n}.png`));

heading(`Board export, ${BOARD_COUNT} boards of 4,500 × 5,400 from slightly larger PNGs with alpha`);
const start = { folder, storeId: null, categoryId: null, customTarget: TARGET };
const session = await convertService.startSession(start);
const boards = session.items;

const zoomed = { scaleX: boards[0]!.scaleX * 20, scaleY: boards[0]!.scaleY * 20 };
await reportOne("at 20×", zoomed);
await reportOne("turned by 90°", { rotation: 90 });
await reportOne("with a mirrored bleed", {}, { bleed: { ...ZERO_BLEED, top: 100, left: 100 } });
await reportOne("at 20×, turned by 45°", { ...zoomed, rotation: 45 });

for (const format of ["png", "jpg"] as const) {
  // Finds the bare cost per file, one after another into one output path. If ten take 5 s and the
  // hundred boards 60 s, that is 500 ms against 600 ms, or 1.20 times.
  const bare = await measure(async () => {
    for (const { srcPath } of boards.slice(0, BARE_COUNT))
      await sharp(srcPath).toFile(join(outputDir, `bare.${format}`));
  });
  const { totalMs, longestBlockMs } = await measure(() => runExport(boards, { format }));
  report(`all as ${format}`, formatMs(totalMs));
  report(
    "  against bare decoding and encoding",
    `${(totalMs / BOARD_COUNT / (bare.totalMs / BARE_COUNT)).toFixed(2)} times`,
    "aim: at most 1.5",
  );
  report("  longest block of the main thread", formatMs(longestBlockMs), "aim: under 50 ms");
}

/** With grain, as a painted design has it: flat colours would encode in no time. */
async function drawDesign(): Promise<string> {
  const size = { width: 4600, height: 5600 };
  const path = join(tempDir(), "design.png");
  const tiles = await makeImage(join(tempDir(), "tiles.png"), { ...size, alpha: true });
  const noise = { type: "gaussian", sigma: 30 } as const;
  // The noise is drawn at a tenth of the size and enlarged, which gives coarse grain. At an
  // opacity of 0.3 the tiles show through, and `atop` keeps the grain off where they are
  // transparent.
  const grain = sharp({ create: { width: 460, height: 560, channels: 3, background: "#000", noise } });
  const input = await grain.resize(size).ensureAlpha(0.3).png().toBuffer();
  await sharp(tiles)
    .composite([{ input, blend: "atop" }])
    .toFile(path);
  return path;
}

async function runExport(items: BoardItem[], params: Partial<ConvertExportParams>): Promise<void> {
  // The session may still hold the edited board of an earlier run, so the new items must go in
  // before the task names them by id.
  convertService.update(session.id, items);
  const all = {
    sessionId: session.id,
    itemIds: items.map(({ id }) => id),
    outputDir,
    format: "png",
  } as const;
  const { failed } = await runTask(new ConvertExportTask({ ...all, ...params }), {
    // Together the files would take gigabytes.
    onProgress: ({ done }) => void rm(join(outputDir, `${done - 1}.png`), { force: true }),
  });
  // A task with failed boards still resolves, and its time would stand for work that was not done.
  if (failed[0]) throw new Error(failed[0].error);
}

async function reportOne(what: string, edit: Partial<BoardItem>, params: Partial<ConvertExportParams> = {}) {
  const bytesBefore = process.memoryUsage.rss();
  let peakBytes = bytesBefore;
  // The resident size covers sharp's memory outside the JavaScript heap. A peak that passes
  // between two samples is missed.
  const sampler = setInterval(() => {
    peakBytes = Math.max(peakBytes, process.memoryUsage.rss());
  }, 10);
  // The edit goes into a copy, so `boards[0]` keeps its start values for the runs that follow.
  const { totalMs } = await measure(() => runExport([{ ...boards[0]!, ...edit }], params));
  clearInterval(sampler);
  report(`one board ${what}`, formatMs(totalMs));
  report("  peak memory above that before", `${Math.round((peakBytes - bytesBefore) / 1024 ** 2)} MB`);
}
