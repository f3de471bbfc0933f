// Designs of 1,000 to 4,500 pixels, in the formats that sellers have.
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { makeImage, seededRandom } from "@kit/images";
import sharp from "sharp";

/** Flat areas around a painted motif: flat areas alone would shrink to files that cost nothing to read. */
export async function drawDesign(designFolder: string, seed: number): Promise<string> {
  const width = 1000 + 500 * (seed % 8);
  const ground = await makeImage(join(designFolder, `ground-${seed}.png`), {
    seed,
    width,
    alpha: seed % 5 === 0,
  });
  const random = seededRandom(seed);
  const specks = Uint8Array.from({ length: 64 * 64 * 3 }, () => random() * 256);
  const motif = await sharp(specks, { raw: { width: 64, height: 64, channels: 3 } })
    .resize(Math.round(width / 3))
    .png()
    .toBuffer();

  const path = join(designFolder, `${seed}.${["png", "jpg", "png", "jpg", "webp"][seed % 5]}`);
  await sharp(ground)
    .composite([{ input: motif }])
    .toFile(path);
  await rm(ground);
  return path;
}

export function numbersBelow(count: number): number[] {
  return Array.from({ length: count }, (_, index) => index);
}
