/*
 * Times cut-out, retune preview, compression and upscaling on a generated print, with bare sharp
 * runs beside the cut-out and the compression to show what the image library alone costs. The
 * database and the tiny models have to be in place before the services start. The cut-out hands
 * over the mask that the previews later read from disk, and the compression's result sets the size
 * for its bare counterpart.
 */
import { join } from "node:path";
import { installTestShell } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { installToolModels } from "@kit/tool-models";
import { compressToJpgThreshold } from "@main/services/compress";
import { dbService } from "@main/services/db";
import { removeBgService, writeMaskCache } from "@main/services/removebg";
import { superResService } from "@main/services/superres";
import type { RemoveBgTune } from "@shared/types";
import sharp from "sharp";
import { formatMs, heading, measure, report, reportLongRun, reportTime } from "./tools";

const TUNE: RemoveBgTune = {
  alphaCutoff: 0,
  featherPx: 0.5,
  background: { kind: "transparent" },
  format: "png",
};

const { userDataDir } = installTestShell({ platform: "darwin" }).info;
dbService.init(userDataDir);
await installToolModels(userDataDir);
await Promise.all([removeBgService.init(), superResService.init()]);

// A grainy print on white, which packs about as badly as a photograph.
const grain = { type: "gaussian", mean: 110, sigma: 40 } as const;
const print = await sharp({
  create: { width: 750, height: 900, channels: 3, background: "#000000", noise: grain },
})
  .png()
  .toBuffer();
/**
 * The print grows fourfold to 3,000 × 3,600, and the white margins add 1,500 across and 1,800
 * down, which makes the 4,500 × 5,400 of the heading.
 */
const design = await sharp(print)
  .resize(3000, 3600)
  .extend({ top: 900, bottom: 900, left: 750, right: 750, background: "#ffffff" })
  .png()
  .toBuffer();

heading(
  `Image tools, with tiny models, on a design of 4,500 × 5,400 pixels and ${(design.length / 2 ** 20).toFixed(0)} MB`,
);
const maskPath = join(tempDir(), "0.mask");
let maskWritten: Promise<void> | undefined;
await reportLongRun("cut-out", () =>
  removeBgService.processBuffer(design, TUNE, maskPath, (mask) => {
    // The callback returns nothing, so the cut-out cannot wait for this write. The promise is kept
    // for the await below.
    maskWritten = writeMaskCache(maskPath, mask);
  }),
);
// Without this the first preview could find the mask file absent or half written.
await maskWritten;
await reportTime(
  "  bare decoding and encoding",
  () => sharp(design).ensureAlpha().png().toBuffer(),
  undefined,
  1,
);

const preview = () => removeBgService.retunePreview(design, maskPath, TUNE);
await reportLongRun("retune preview, the first", preview);
await reportTime("retune preview, each further one", preview, 150);

const compression = await measure(() => compressToJpgThreshold(design, 2 ** 20));
/**
 * Needs the finished compression, whose output gives the final width and height. One encoding runs
 * at full size and one at that smaller size, without any search for a fitting quality.
 */
const bare = await measure(async () => {
  const { width, height } = await sharp(compression.result.buf).metadata();
  await sharp(design).jpeg({ quality: 90, mozjpeg: true }).toBuffer();
  await sharp(design).resize(width, height).jpeg({ quality: 85, mozjpeg: true }).toBuffer();
});
report("compression to 1 MB", formatMs(compression.totalMs));
report("  bare encodings at full and at the final size", formatMs(bare.totalMs));

await reportLongRun("upscaling 750 × 900 pixels four times", () =>
  superResService.processBuffer(print, 4, "enhance"),
);
await Promise.all([removeBgService.dispose(), superResService.dispose()]);
dbService.close();
