import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeImage, makeNearCopy } from "@kit/images";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import type { Channels, Sharp } from "sharp";
import { describe, expect, it } from "vitest";
import { computePHash, hammingDistance, phashFromHex, phashSimilarity, phashToHex } from "./perceptual-hash";

const ALL_ONES = 2n ** 64n - 1n;

/** The same pattern at every size: 32 × 32 cells, each band shifted against the one before. */
function pattern(width: number, height: number, channels: Channels): Sharp {
  const pixels = Uint8Array.from({ length: width * height * channels }, (_, index) => {
    const position = Math.floor(index / channels);
    const x = Math.floor(((position % width) * 32) / width);
    const y = Math.floor((Math.floor(position / width) * 32) / height);
    return (x * x * 7 + y * 13 + x * y * 3 + (index % channels) * 50) % 256;
  });
  return sharp(pixels, { raw: { width, height, channels } });
}

async function hashOf(picture: Sharp, filename: string): Promise<string> {
  const path = join(tempDir(), filename);
  await picture.toFile(path);
  return phashToHex(await computePHash(path));
}

describe("computePHash", () => {
  // Databases hold these values. When one changes, after an upgrade of libvips too, stored hashes no
  // longer match. The first needs no resampling and was worked out apart from this code.
  it.each([
    { file: "grey.png", width: 32, height: 32, channels: 1, hash: "626c7ddcf1841933" },
    { file: "colour.jpg", width: 700, height: 500, channels: 3, hash: "62fce69c710c1d33" },
    { file: "transparent.png", width: 300, height: 450, channels: 4, hash: "43fce7ec60441d33" },
  ] as const)("still gives the stored hash for $file", async ({ file, width, height, channels, hash }) => {
    expect(await hashOf(pattern(width, height, channels), file)).toBe(hash);
  });

  it("gives 0 for a picture of one colour", async () => {
    const plain = sharp({ create: { width: 90, height: 50, channels: 3, background: "#c83214" } });
    expect(await hashOf(plain, "plain.png")).toBe("0");
  });

  it("ignores the EXIF orientation", async () => {
    const tagged = (orientation: number) => hashOf(pattern(96, 64, 3).withMetadata({ orientation }), "a.jpg");
    expect(await tagged(6)).toBe(await tagged(1));
  });

  it("keeps a design saved again close, and another design far away", async () => {
    const folder = tempDir();
    const design = await makeImage(join(folder, "a.png"), { seed: 1, width: 320 });
    const savedAgain = await makeNearCopy(design, join(folder, "b.jpg"));
    const another = await makeImage(join(folder, "c.png"), { seed: 2, width: 320 });
    const hash = await computePHash(design);

    expect(hammingDistance(hash, await computePHash(savedAgain))).toBeLessThanOrEqual(4);
    expect(hammingDistance(hash, await computePHash(another))).toBeGreaterThan(16);
  });

  it("fails for a file that is no picture", async () => {
    const path = join(tempDir(), "notes.png");
    writeFileSync(path, "not a picture");
    await expect(computePHash(path)).rejects.toThrow("不是支持的图片格式");
  });
});

describe("the text form", () => {
  it.each([
    [0n, "0"],
    [255n, "ff"],
    [0x123456789abcdef0n, "123456789abcdef0"],
    [ALL_ONES, "ffffffffffffffff"],
  ])("writes %s as %s and reads it back in either case", (hash, text) => {
    expect([phashToHex(hash), phashFromHex(text), phashFromHex(text.toUpperCase())]).toEqual([
      text,
      hash,
      hash,
    ]);
  });

  it.each([undefined, null, "", "zzz", "-1", "1".repeat(17)])("reads no hash from %j", (text) => {
    expect(phashFromHex(text)).toBeNull();
  });
});

it.each([
  [ALL_ONES, ALL_ONES, 0, 1],
  [0n, ALL_ONES, 64, 0],
  [10n, 5n, 4, 0.9375],
])("finds %s and %s to differ in %i bits", (a, b, distance, similarity) => {
  expect([hammingDistance(a, b), phashSimilarity(a, b)]).toEqual([distance, similarity]);
});
