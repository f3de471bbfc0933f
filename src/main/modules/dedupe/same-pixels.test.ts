/*
 * Runs the pixel comparison on real image files: re-encoded, turned or resized copies must count
 * as the same design, while a changed letter, stroke, ink or background must not. Each test writes
 * its pictures to temporary files, because the comparer takes paths and reads the headers itself.
 * The drawn pictures keep their differences to a few pixels, which a comparison of the whole would
 * overlook.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { DESIGNS, makeDesign } from "@kit/designs";
import { makeImage, makeResizedCopy } from "@kit/images";
import { tempDir } from "@kit/temp";
import { drawSvg, sharp } from "@main/lib/sharp";
import type { Sharp } from "sharp";
import { expect, it } from "vitest";
import { PixelComparer } from "./same-pixels";

it.each(DESIGNS)("knows $name at another size, but not with another letter", async (design) => {
  const at = (name: string) => join(tempDir(), name);
  const original = await makeDesign(at("dad.png"), design, { width: 800 });
  const other = await makeDesign(at("dab.png"), design, { width: 800, slogan: "BEST DAB EVER" });
  const files = [
    await makeResizedCopy(original, at("dad.png"), 0.6),
    other,
    await makeResizedCopy(other, at("dab.png"), 0.6),
  ];

  const comparer = new PixelComparer();

  // The calls overlap on one comparer, which may reuse its decoded original among them; that works
  // because only the copy's buffer is handed to the block thread.
  expect(await Promise.all(files.map((file) => comparer.areSame(original, file)))).toEqual([
    true,
    false,
    false,
  ]);
});

// The pictures are drawn inside functions, since `badge` reads `SIX`, which is not yet initialised
// when this table is built. Two cases fail on their headers alone: 200 pixels is under 1000 and
// under a quarter of 2400, and stretching to 2400×1500 gives a skew of 240000 where 4000 is
// allowed.
it.each<[string, boolean, () => Sharp]>([
  ["as a WebP", true, () => badge().webp({ quality: 90 })],
  ["stored on its side", true, () => badge().rotate(270).withMetadata({ orientation: 6 }).png()],
  ["with 16 bits", true, () => badge().toColourspace("rgb16").png()],
  ["with a 6 for the 8 in its small print", false, () => badge({ digit: SIX }).png()],
  ["with that 6, and smaller", false, () => badge({ digit: SIX }).resize(1600).png()],
  ["with that 6, as a preview too small to show it", false, () => badge({ digit: SIX }).resize(200).png()],
  ["with its thin lines in a lighter ink", false, () => badge({ ink: "#181818" }).png()],
  ["on white", false, () => badge().flatten({ background: "#fff" }).png()],
  ["stretched", false, () => badge().resize(2400, 1500, { fit: "fill" }).png()],
])("the design %s is the same: %s", async (_, isSame, draw) => {
  // The names need no extension, as sharp tells the format from the content.
  const [original, other] = [join(tempDir(), "original"), join(tempDir(), "other")];
  await writeFile(original, await badge().png().toBuffer());
  await writeFile(other, await draw().toBuffer());

  expect(await new PixelComparer().areSame(original, other)).toBe(isSame);
});

it("knows a JPEG of strong colours that was resized and compressed again", async () => {
  const original = await makeImage(join(tempDir(), "original.jpg"), { seed: 51, width: 1000 });
  const copy = await makeResizedCopy(original, join(tempDir(), "copy.jpg"));

  expect(await new PixelComparer().areSame(original, copy)).toBe(true);
});

it.each<[string, string, string, (picture: Sharp) => Sharp]>([
  ["black on white, at 0.3", "#000", "#fff", (picture) => picture.resize(300).png()],
  [
    "grey on white, as a JPEG of half the size",
    "#999",
    "#fff",
    (picture) => picture.resize(500).jpeg({ quality: 90 }),
  ],
])("tells 已 from 己 in small print: %s", async (_, ink, ground, copyOf) => {
  const sign = (strokeTop: number) =>
    drawSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="1000" height="1000">
      <rect width="1000" height="1000" fill="${ground}"/>
      <g fill="none" stroke="${ink}" stroke-width="2"><circle cx="500" cy="400" r="300"/>
      <path transform="translate(500 850)" d="M0 0H14V8H0M0 ${strokeTop}V17H16V13"/></g></svg>`);
  const [original, copy, other] = [join(tempDir(), "a"), join(tempDir(), "b"), join(tempDir(), "c")];
  await writeFile(original, await sign(8).png().toBuffer());
  await writeFile(copy, await copyOf(sharp(original)).toBuffer());
  // Rendered to PNG at full size first, so that this copy is shrunk from pixels just as the other
  // one is.
  await writeFile(other, await copyOf(sharp(await sign(4).png().toBuffer())).toBuffer());

  const comparer = new PixelComparer();

  expect([await comparer.areSame(original, copy), await comparer.areSame(original, other)]).toEqual([
    true,
    false,
  ]);
});

/**
 * One open line that leaves the upper right side free. Adding `M10 0V9` closes that side and makes
 * the 8, so the digits differ by a single stroke of 9 pixels.
 */
const SIX = "M10 0H0V18H10V9H0";

/** A thin ring, and below it a digit of 18 pixels. */
function badge({ digit = `${SIX}M10 0V9`, ink = "#000" } = {}): Sharp {
  return drawSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="2400" height="1600">
    <g fill="none" stroke="${ink}" stroke-width="3">
      <circle cx="1200" cy="700" r="600"/><path transform="translate(1200 1450)" d="${digit}"/>
    </g></svg>`);
}
