/*
 * Runs the thumbnail service on real pictures in temporary directories and reads the files it
 * leaves behind. Most tests take a source and a destination from `setUp`, create the picture,
 * generate, and then inspect size, format or bytes. The failure cases check what remains at the
 * destination when decoding or writing breaks off.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fillDiskDuringNextWrite } from "@kit/full-disk";
import { makeImage } from "@kit/images";
import { tempDir } from "@kit/temp";
import { sharp } from "@main/lib/sharp";
import { makeWorkingCopy } from "@main/lib/working-copy";
import { describe, expect, it, vi } from "vitest";
import { thumbnailService } from ".";

// With `spy` the real functions stay in place, so the tests still write real files.
vi.mock("node:fs/promises", { spy: true });

/**
 * Gives paths only; each test creates the source itself, since its extension and content are part
 * of the case.
 */
function setUp(filename = "design.png") {
  const root = tempDir();
  return {
    source: join(root, filename),
    thumb: thumbnailService.thumbPath(root, "A", "T", "A_T_DOG_000001"),
  };
}

describe("paths", () => {
  it("files a thumbnail under store and category", () => {
    expect(thumbnailService.thumbPath("/lib", "A", "T", "A_T_DOG_000001")).toBe(
      join("/lib/_thumbnails/A/T/A_T_DOG_000001.webp"),
    );
  });

  // The directory "a.webp" shows that just the ending is replaced. Both kinds of separator count,
  // and "my_thumbnails" fails because a separator must stand right before the underscore.
  it.each([
    ["/a.webp/_thumbnails/A/T/A_T_000001.webp", "/a.webp/_thumbnails/A/T/A_T_000001.jpg"],
    ["D:\\lib\\_thumbnails\\A\\T\\A_T_000001.webp", "D:\\lib\\_thumbnails\\A\\T\\A_T_000001.jpg"],
    ["/lib/_thumbnails/A/T/A_T_000001.jpg", null],
    ["/lib/my_thumbnails/A/T/A_T_000001.webp", null],
  ])("the legacy thumbnail of %s is %s", (path, legacy) => {
    expect(thumbnailService.legacyThumbPath(path)).toBe(legacy);
  });
});

describe("generate", () => {
  // 1200 × 900 shrinks to 320 × 240, while 30 × 40 is enlarged eightfold to 240 × 320. `made` is
  // spread last in the expectation, so the cut-out's `hasAlpha: true` overrides the default of
  // false.
  it.each([
    { file: "large.jpg", picture: { width: 1200, height: 900 }, made: { width: 320, height: 240 } },
    { file: "small.tiff", picture: { width: 30, height: 40 }, made: { width: 240, height: 320 } },
    { file: "cut-out.png", picture: { alpha: true }, made: { width: 320, height: 320, hasAlpha: true } },
  ])("makes a WebP with a longer edge of 320 from $file", async ({ file, picture, made }) => {
    const { source, thumb } = setUp(file);

    await thumbnailService.generate(await makeImage(source, picture), thumb);

    expect(await sharp(thumb).metadata()).toMatchObject({ format: "webp", hasAlpha: false, ...made });
  });

  it("turns the picture upright and drops its metadata", async () => {
    const { source, thumb } = setUp("photo.jpg");
    // Orientation 6 asks for a quarter turn: the stored 400 × 300 is shown as 300 × 400, which
    // fits into 320 as 240 × 320.
    await sharp({ create: { width: 400, height: 300, channels: 3, background: "red" } })
      .withMetadata({ orientation: 6 })
      .toFile(source);

    await thumbnailService.generate(source, thumb);

    // Both ways must agree. For an orientation above 1, `renderWorkingCopy` goes back to the
    // source file instead of using the decoded copy.
    for (const made of [thumb, await thumbnailService.renderWorkingCopy(await makeWorkingCopy(source))]) {
      const { width, height, exif } = await sharp(made).metadata();
      expect({ width, height, exif }).toEqual({ width: 240, height: 320, exif: undefined });
    }
  });

  it.each(["design.jpg", "design.webp"])("shows the new picture after %s was replaced", async (file) => {
    const { source, thumb } = setUp(file);
    await thumbnailService.generate(await makeImage(source, { width: 800, height: 400 }), thumb);

    // Same path, other shape: a picture remembered by its path would come out as 320 × 160 again.
    await thumbnailService.generate(await makeImage(source, { width: 400, height: 800 }), thumb);

    expect(await sharp(thumb).metadata()).toMatchObject({ width: 160, height: 320 });
  });

  it("keeps the earlier thumbnail when the source cannot be decoded", async () => {
    const { source, thumb } = setUp();
    await thumbnailService.generate(await makeImage(source), thumb);
    const earlier = readFileSync(thumb);
    writeFileSync(source, "not a picture");

    // `generate` renders before it writes, so a decoding error never reaches the destination.
    await expect(thumbnailService.generate(source, thumb)).rejects.toThrow("不是支持的图片格式");

    expect(readFileSync(thumb)).toEqual(earlier);
  });

  it("leaves no half-written thumbnail when the disk fills up", async () => {
    const { source, thumb } = setUp();
    await makeImage(source);
    fillDiskDuringNextWrite();

    await expect(thumbnailService.generate(source, thumb)).rejects.toMatchObject({ code: "ENOSPC" });

    // Looks at the whole directory, so a leftover temporary file beside the destination would fail
    // the test too.
    expect(readdirSync(dirname(thumb))).toEqual([]);
  });
});

it("ensure makes a missing thumbnail and leaves an existing one alone", async () => {
  const { source, thumb } = setUp();
  await thumbnailService.ensure(await makeImage(source, { seed: 1 }), thumb);
  const first = readFileSync(thumb);

  // The second seed makes a different picture, so generating again would show in the bytes.
  await thumbnailService.ensure(await makeImage(source, { seed: 2 }), thumb);

  expect(readFileSync(thumb)).toEqual(first);
});
