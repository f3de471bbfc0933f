/*
 * Takes a risk package through its whole life: preview, import, export, checks of 1,000 designs
 * against it, a group review with its undo, and the rollback. The steps build on each other: the
 * second check needs the results stored by the first, the undo takes the group just reviewed, and
 * the rollback takes the batch that the import returned. Moving a step changes what the following
 * ones measure.
 */
import { appendFile, copyFile } from "node:fs/promises";
import { join } from "node:path";
import { makeImage, makeImages } from "@kit/images";
import { useTinyModel } from "@kit/models";
import { imageTower } from "@kit/onnx";
import { check, importPackage, useRiskLibrary } from "@kit/risk";
import { makeRiskPackage, zipFolder } from "@kit/risk-package";
import { installTestShell, request } from "@kit/shell";
import { tempDir } from "@kit/temp";
import { heading, reportLongRun } from "./tools";

/**
 * The number of library entries and the number of designs alike.
 */
const COUNT = 1000;
/** The designs are copies of these, each with bytes of its own. Half of them resemble an entry. */
const MOTIF_COUNT = 40;
const DESIGN_PADDING_BYTES = 1_000_000;

installTestShell();
useRiskLibrary();
await useTinyModel();

const pictures = await makeImages(tempDir(), COUNT, { width: 400 });
const records = pictures.map((picture, index) => ({
  picture,
  external_ref: `R${index}`,
  keywords: [`品牌${index}`],
}));
const packagePath = zipFolder(makeRiskPackage(records));
const paths = await makeDesigns();

heading("A zipped risk package of 1,000 pictures, with a stand-in for the model");
await reportLongRun("unpacked and previewed", () => request("risk:package-preview", { packagePath }));
const batch = await reportLongRun("imported", () => importPackage(packagePath));
await reportLongRun("exported", () => request("risk:package-export", { outputDir: tempDir() }));

heading("1,000 designs of 2,000 pixels and 1 MB against those 1,000 entries");
const { items, high } = await reportLongRun("the first check", () => check(paths));
// Half of the designs resemble an entry, so at least 500 must be rated high. Fewer would mean that
// the times belong to incomplete work.
if (batch.imported !== COUNT || high < COUNT / 2) throw new Error("The import or the check was not whole");
await reportLongRun("again, from the stored results (aim: under 3 s)", () => check(paths));
// The same designs are checked again, so the change of model is what sets this run apart from the
// one before.
await useTinyModel({ vision: imageTower("another") });
await reportLongRun("with another model, for which the library is embedded anew", () => check(paths));
await reportLongRun("the summary read", () => request("infringement:last-summary"));
/**
 * Names the designs by the hashes from the first check. The review and its undo have to receive
 * the same group.
 */
const group = { groupKey: "all", sha256: items.map(({ sha256 }) => sha256), review: "safe" as const };
await reportLongRun("all reviewed as safe", () => request("infringement:review-group", group));
await reportLongRun("the review undone", () => request("infringement:undo-group-review", group));
await reportLongRun("the package rolled back", () => request("risk:rollback-batch", batch));

/**
 * Makes 40 large motifs and copies each of them 25 times, which is much quicker than drawing 1,000
 * designs. The files are written one after another.
 */
async function makeDesigns(): Promise<string[]> {
  const folder = tempDir();
  const motifs: string[] = [];
  for (let index = 0; index < MOTIF_COUNT; index++) {
    // The seeds run from 981 to 1020. The first 20 motifs stay within 1 to 1,000 and the other 20
    // lie beyond, so the half that resembles an entry depends on the library pictures being drawn
    // with seeds 1 to 1,000.
    const seed = COUNT - MOTIF_COUNT / 2 + 1 + index;
    motifs.push(await makeImage(join(folder, `motif-${index}.png`), { seed, width: 2000 }));
  }
  const designs: string[] = [];
  for (let index = 0; index < COUNT; index++) {
    const path = join(folder, `图案${index}.png`);
    await copyFile(motifs[index % MOTIF_COUNT]!, path);
    // The index padded with spaces adds exactly 1,000,000 bytes. It brings the file to its size
    // and, as the indexes differ, makes its hash unique.
    await appendFile(path, String(index).padEnd(DESIGN_PADDING_BYTES));
    designs.push(path);
  }
  return designs;
}
