import { densitiesIn, noisePicture } from "@kit/images";
import sharp from "sharp";
import { expect, it } from "vitest";
import { withDensityOf } from "./density";

const picture = () => noisePicture(8, 8);
const at = (dpi: number) => picture().withMetadata({ density: dpi });

/** Two bytes start the file; the segment's unit is 0 for none, 1 for the inch and 2 for the centimetre. */
async function withJfif(unit: string, density: string): Promise<Buffer> {
  const head = Buffer.from(`ffd8ffe000104a464946000101${unit}${density}${density}0000`, "hex");
  return Buffer.concat([head, (await picture().jpeg().toBuffer()).subarray(2)]);
}

async function withoutPhys(): Promise<Buffer> {
  const png = await picture().png().toBuffer();
  const start = png.indexOf("pHYs") - 4;
  return Buffer.concat([png.subarray(0, start), png.subarray(start + 21)]);
}

it.each<[string, () => Promise<Buffer>, number[]]>([
  ["a PNG of 300 dpi", () => at(300).png().toBuffer(), [300]],
  ["a PNG of 72 dpi", () => at(72).png().toBuffer(), [72]],
  ["a PNG that declares none", withoutPhys, []],
  ["a JPEG's EXIF", () => at(350).jpeg().toBuffer(), [350]],
  ["a JPEG's JFIF, in centimetres", () => withJfif("02", "0076"), [300]],
  ["a JPEG's JFIF without a unit", () => withJfif("00", "0064"), []],
  ["a JPEG that declares none", () => picture().jpeg().toBuffer(), []],
  ["a WebP's EXIF", () => at(300).webp().toBuffer(), [300]],
  ["a WebP that declares none", () => picture().webp().toBuffer(), []],
  ["a TIFF", () => at(600).tiff().toBuffer(), [600]],
])("takes the density of %s", async (_, makeSource, expected) => {
  for (const format of ["png", "jpeg"] as const) {
    const encoded = await picture().toFormat(format).toBuffer();

    const file = await withDensityOf(await makeSource(), encoded);

    expect(densitiesIn(file)).toEqual(expected);
    expect(await sharp(file).raw().toBuffer()).toEqual(await sharp(encoded).raw().toBuffer());
  }
});
