/*
 * Runs real files from temporary directories through `sharp`, `drawSvg` and `readPictureFile`, and
 * checks the pixels that come out or the Chinese message of a refusal. `sharp` returns a pipeline
 * at once and rejects only when a read such as `metadata` or `toBuffer` begins, so refusals are
 * awaited there. Several tests take a path and a buffer in turn, because the two are checked by
 * different functions.
 */
import { execFileSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeImage } from "@kit/images";
import { tempDir } from "@kit/temp";
import { CMYK, LAB, makeTiff, RGB } from "@kit/tiff";
import { hashService } from "@main/services/hash";
import { SUPPORTED_FORMATS } from "@shared/constants";
import { errorMessage } from "@shared/errors";
import { expect, it } from "vitest";
import { readPictureFile } from "./picture-file";
import { drawSvg, sharp } from "./sharp";

const svgAround = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8">${content}</svg>`;

const LINEAR_GREY_PROFILE =
  "AAAAvAAAAAACQAAAbW50ckdSQVlYWVogAAAAAAAAAAAAAAAAYWNzcAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAPbWAAEAAAAA0y0AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAACd3RwdAAAAJwAAAAUa1RSQwAAALAAAAAMWFlaIAAAAAAAAPbWAAEAAAAA0y1jdXJ2AAAAAAAAAAA=";

it.each(SUPPORTED_FORMATS)("decodes a %s, as a file and as bytes", async (extension) => {
  const path = join(tempDir(), `图案.${extension}`);
  await drawSvg(svgAround("")).toFile(path);

  for (const input of [path, await readPictureFile(path)]) {
    expect(await sharp(input).resize(4).raw().toBuffer({ resolveWithObject: true })).toMatchObject({
      info: { width: 4 },
    });
  }
});

// `<!--` fills four bytes, so `ftypavif` stands at offset 4 as in an AVIF; only the leading zero
// bytes that the signature demands are missing.
it.each([
  ["an SVG", async () => svgAround("")],
  ["an SVG that imitates an AVIF", async () => `<!--ftypavif-->${svgAround("")}`],
  ["a GIF", () => drawSvg(svgAround("")).gif().toBuffer()],
])("refuses %s that is named .png", async (_, content) => {
  const path = join(tempDir(), "design.png");
  writeFileSync(path, await content());

  // The second read goes through `clone`, which has to carry the check along.
  for (const read of [
    () => sharp(path).metadata(),
    () => sharp(path).clone().resize(4).toBuffer(),
    () => sharp(readFileSync(path)).toFile(`${path}.jpg`),
    () => readPictureFile(path),
  ]) {
    await expect(read()).rejects.toThrow("不是支持的图片格式");
  }
});

it.each([
  ["jpg", "图片文件不完整"],
  ["avif", "图片文件不完整"],
  ["png", "已损坏或不完整"],
  ["webp", "已损坏或不完整"],
  ["tiff", "已损坏或不完整"],
])("says in Chinese that half a %s cannot be read", async (extension, sentence) => {
  // The first 70 percent keeps the signature, so the check passes and the failure comes from
  // decoding.
  const bytes = readFileSync(await makeImage(join(tempDir(), `design.${extension}`), { width: 400 }));

  await expect(
    sharp(bytes.subarray(0, bytes.length * 0.7))
      .raw()
      .toBuffer(),
  ).rejects.toThrow(sentence);
});

it.each(["jpeg", "png"] as const)(
  "says so too while other pictures are made %s beside it",
  async (format) => {
    const whole = readFileSync(await makeImage(join(tempDir(), "design.jpg"), { width: 400 }));
    const half = whole.subarray(0, whole.length * 0.7);
    // A read that succeeds gives its buffer as text, which lacks the expected sentence.
    const reasonOf = (read: Promise<unknown>) => read.then(String, errorMessage);

    for (let round = 0; round < 20; round++) {
      // Started before the broken read and awaited after it, so that they can overlap; twenty
      // rounds give mixed-up messages more chances to show.
      const beside = Array.from({ length: 3 }, () => sharp(whole).resize(100).toFormat(format).toBuffer());
      expect(await reasonOf(sharp(half).resize(100).toFormat(format).toBuffer())).toContain("请重新获取原图");
      await Promise.all(beside);
    }
  },
);

it("reads a JPEG with surplus bytes between its blocks, unless it is cut short", async () => {
  const path = await makeImage(join(tempDir(), "design.jpg"), { width: 400 });
  const bytes = readFileSync(path);
  // The length at offset 4 comes after the start marker and the block's own marker, two bytes
  // each, and counts itself: with 16 there, the block ends at 20.
  const endOfFirstBlock = 4 + bytes.readUInt16BE(4);
  const odd = Buffer.concat([
    bytes.subarray(0, endOfFirstBlock),
    Buffer.from("surplus"),
    bytes.subarray(endOfFirstBlock),
  ]);
  writeFileSync(path, odd);

  for (const input of [path, odd]) {
    const { info } = await sharp(input).clone().raw().toBuffer({ resolveWithObject: true });
    expect(info.width).toBe(400);
  }
  await expect(sharp(odd.subarray(0, -10)).raw().toBuffer()).rejects.toThrow("图片文件不完整");
});

// Nobody opens the other end, so a read that waited for a writer would never settle.
it.skipIf(process.platform === "win32")("does not wait for a named pipe", async () => {
  const path = join(tempDir(), "design.png");
  execFileSync("mkfifo", [path]);

  await expect(sharp(path).metadata()).rejects.toThrow("不是普通文件");
  await expect(readPictureFile(path)).rejects.toThrow("不是普通文件");
  await expect(hashService.sha256(path)).rejects.toThrow("不是普通文件");
});

/**
 * Taken for alpha, a selection of 0 would make the whole design transparent.
 */
const [INK, PAPER, SELECTION] = [30, 220, 0];

// `channels` is what remains without the surplus: six channels with the extra samples [2, 0, 0]
// are three colours, one alpha and two dropped, hence 4. In Lab, 186 as a signed byte is -70,
// which lies towards green.
it.each([
  { name: "a saved selection", photometric: RGB, pixel: [INK, PAPER, INK, SELECTION], extraSamples: [0] },
  {
    name: "transparency and two spot colours",
    photometric: RGB,
    pixel: [INK, PAPER, INK, 255, SELECTION, SELECTION],
    extraSamples: [2, 0, 0],
    channels: 4,
  },
  {
    name: "a spot colour beside CMYK",
    photometric: CMYK,
    pixel: [255, 0, 255, 0, SELECTION],
    extraSamples: [0],
  },
  { name: "Lab colours", photometric: LAB, pixel: [180, 186, 70] },
])("keeps the whole design of a TIFF with $name", async ({ channels = 3, ...content }) => {
  const path = join(tempDir(), "design.tif");
  writeFileSync(path, makeTiff(content));

  for (const input of [path, readFileSync(path)]) {
    expect(await sharp(input).metadata()).toMatchObject({ width: 16, channels });
    // `ensureAlpha` adds 255 only where alpha is absent, so a selection kept as alpha would show
    // up as 0.
    const [red = 0, green = 0, blue = 0, alpha] = await sharp(input).resize(5).ensureAlpha().raw().toBuffer();
    expect(alpha).toBe(255);
    expect(green).toBeGreaterThan(Math.max(red, blue) + 60);
  }
});

it("applies the profile of a grey PNG with 16 bits", async () => {
  const profile = join(tempDir(), "linear.icc");
  writeFileSync(profile, Buffer.from(LINEAR_GREY_PROFILE, "base64"));
  const grey = sharp(Buffer.alloc(64, 200), { raw: { width: 8, height: 8, channels: 1 } });
  // Writing converts the pixels to the profile, so only a read that applies it gets back to 200.
  const deep = await grey.toColourspace("grey16").withIccProfile(profile).png().toBuffer();

  expect((await sharp(deep).raw().toBuffer())[0]).toBe(200);
});

it("gives each read the pipeline as it was at the call", async () => {
  const pipeline = sharp(await makeImage(join(tempDir(), "design.png")));

  // `webp()` alters the shared pipeline while the JPEG read still waits for its check.
  const encoded = await Promise.all([pipeline.jpeg().toBuffer(), pipeline.webp().toBuffer()]);

  expect(await Promise.all(encoded.map((bytes) => sharp(bytes).metadata()))).toMatchObject([
    { format: "jpeg" },
    { format: "webp" },
  ]);
});

it("draws an SVG without the files that it names", async () => {
  const secret = await makeImage(join(tempDir(), "secret.png"));

  const drawn = await drawSvg(svgAround(`<image href="${secret}" width="8" height="8"/>`))
    .raw()
    .toBuffer();

  // Alpha counts here too, so the canvas stayed wholly transparent.
  expect(Math.max(...drawn)).toBe(0);
});
