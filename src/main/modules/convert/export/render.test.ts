import { join } from "node:path";
import { openTestDb } from "@kit/db";
import { noisePicture } from "@kit/images";
import { tempDir } from "@kit/temp";
import { type Raster, toRaster } from "@main/lib/raster";
import { buildBleedTiles } from "@shared/bleed";
import { ZERO_BLEED } from "@shared/constants";
import type { BleedSpec, BoardClipShape, BoardItem, PixelSize } from "@shared/types";
import sharp, { type Sharp } from "sharp";
import { beforeEach, describe, expect, it } from "vitest";
import { buildBoards } from "../boards";
import type { Encoding } from "./encoding";
import { renderBoard } from "./render";

const SOURCE = { width: 256, height: 128 };
const CANVAS = { width: 200, height: 150 };
const SQUARE = { width: 100, height: 100 };
let board: BoardItem;

beforeEach(async () => {
  board = {
    id: "a",
    name: "map.png",
    srcPath: await save(map(), "map.png"),
    proxyPath: "",
    proxyWidth: 128,
    proxyHeight: 64,
    offsetX: 0,
    offsetY: 0,
    scaleX: 2,
    scaleY: 2,
    rotation: 0,
    flipX: false,
    flipY: false,
  };
});

/** A picture whose colours tell the place: red is the column, green twice the row. */
function map(): Sharp {
  const pixels = pointsOf(SOURCE).flatMap(([x, y]) => [x, 2 * y, 77]);
  return sharp(Uint8Array.from(pixels), { raw: { ...SOURCE, channels: 3 } });
}

async function save(picture: Sharp, name: string): Promise<string> {
  const path = join(tempDir(), name);
  await picture.toFile(path);
  return path;
}

function pointsOf({ width, height }: PixelSize): [x: number, y: number][] {
  return Array.from({ length: width * height }, (_, at) => [at % width, Math.floor(at / width)]);
}

type Options = Partial<Encoding> & { canvas?: PixelSize; bleed?: BleedSpec };

async function render(changes: Partial<BoardItem>, options: Options = {}): Promise<Raster> {
  const { canvas = CANVAS, bleed = ZERO_BLEED, ...encoding } = options;
  const bytes = await renderBoard({ ...board, ...changes }, canvas, bleed, {
    format: "png",
    jpgQuality: 100,
    ...encoding,
  });
  return toRaster(sharp(bytes));
}

function pixelAt({ data, width, channels }: Raster, x: number, y: number): number[] {
  const at = (y * width + x) * channels;
  return [...data.subarray(at, at + channels)];
}

/** The pixels that show something else than the board's canvas does there. */
function strays(file: Raster, changes: Partial<BoardItem>, noise = 1) {
  // The image lies on whole pixels, and libvips enlarges half a pixel off.
  const slackPx = 1.25;
  const { scaleX, scaleY, offsetX, offsetY, rotation, flipX, flipY } = { ...board, ...changes };
  const [width, height] = [board.proxyWidth * scaleX, board.proxyHeight * scaleY];
  const [cos, sin] = [Math.cos((rotation * Math.PI) / 180), Math.sin((rotation * Math.PI) / 180)];

  const wrong = pointsOf(CANVAS).filter(([x, y]) => {
    const dx = x + 0.5 - CANVAS.width / 2 - offsetX;
    const dy = y + 0.5 - CANVAS.height / 2 - offsetY;
    const u = (dx * cos + dy * sin) * (flipX ? -1 : 1) + width / 2;
    const v = (dy * cos - dx * sin) * (flipY ? -1 : 1) + height / 2;
    const depthPx = Math.min(u, width - u, v, height - v);
    const [red = 0, green = 0, , alpha] = pixelAt(file, x, y);
    if (Math.abs(depthPx) < 1.5) return false;
    if (depthPx < 0) return alpha !== 0;
    const redOff = Math.abs(red - ((u * 256) / width - 0.5)) - (slackPx * 256) / width;
    const greenOff = Math.abs(green - ((v * 256) / height - 1)) - (slackPx * 256) / height;
    return alpha !== 255 || Math.max(redOff, greenOff) > noise;
  });
  return wrong.slice(0, 5);
}

describe("the image's place", () => {
  it.each<Partial<BoardItem>>([
    { offsetX: -70.4, offsetY: 31.5 },
    { scaleX: 0.25, scaleY: 0.5, offsetX: 60 },
    { scaleX: 5, scaleY: 0.75, flipX: true, offsetX: 90 },
    { flipY: true, offsetY: -50 },
    { rotation: 90, scaleX: 1, offsetX: 40, offsetY: 33 },
    { rotation: 180, flipX: true, offsetX: 100 },
    { rotation: -90, flipY: true, scaleY: 3, offsetY: 80 },
    { rotation: 30, scaleX: 0.5, scaleY: 1 },
    { rotation: 135, flipX: true, scaleX: 3, offsetX: -60, offsetY: 20 },
    { rotation: 181, scaleX: 0.25, scaleY: 0.25, offsetX: 0.3 },
    { rotation: 292.5, flipX: true, flipY: true, offsetX: 150, offsetY: -90 },
    // Whole, this image would take 130 GB.
    { rotation: 10, scaleX: 2000, scaleY: 2000, offsetX: 90_000, offsetY: -30_000 },
    { offsetX: 400 },
    { rotation: 45, offsetX: 230, offsetY: -200 },
  ])("is the board's with %j", async (changes) => {
    const file = await render(changes);
    expect(file).toMatchObject({ ...CANVAS, channels: 4 });
    expect(strays(file, changes)).toEqual([]);
  });

  it.each([0, 359.9999])("copies the pixels unchanged at their own size, turned by %d°", async (rotation) => {
    const file = await render({ rotation }, { canvas: { width: 200, height: 128 } });
    const middle = await map()
      .extract({ left: 28, top: 0, width: 200, height: 128 })
      .ensureAlpha()
      .raw()
      .toBuffer();
    expect(middle.equals(file.data)).toBe(true);
  });

  it("copies a design of the canvas's size unchanged, though its proxy's size is rounded", async () => {
    openTestDb();
    const canvas = { width: 2480, height: 102 };
    const design = () => noisePicture(canvas.width, canvas.height).ensureAlpha(0.5);
    const path = await save(design(), "design.png");
    const { items } = await buildBoards(
      [{ path, filename: "design.png", sizeBytes: 0, relPath: "" }],
      canvas,
    );

    const file = await render(items[0]!, { canvas });

    expect((await design().raw().toBuffer()).equals(file.data)).toBe(true);
  });

  it.each<[orientation: number, store: (upright: Sharp) => Sharp]>([
    [2, (upright) => upright.flop()],
    [3, (upright) => upright.rotate(180)],
    [5, (upright) => upright.flop().rotate(270)],
    [6, (upright) => upright.rotate(270)],
    [8, (upright) => upright.rotate(90)],
  ])("is the board's for a JPEG with orientation %i", async (orientation, store) => {
    const jpeg = store(map())
      .withMetadata({ orientation })
      .jpeg({ quality: 100, chromaSubsampling: "4:4:4" });
    const moved = { srcPath: await save(jpeg, "photo.jpg"), scaleX: 3, scaleY: 0.5, offsetX: 120 };
    for (const changes of [moved, { ...moved, rotation: 20, flipX: true }]) {
      expect(strays(await render(changes), changes, 5)).toEqual([]);
    }
  });
});

describe("the background", () => {
  it.each<[Options, number[]]>([
    [{}, [0, 0, 0, 0]],
    [{ background: "#08f" }, [0, 136, 255, 255]],
    [{ format: "jpg" }, [255, 255, 255]],
    [{ format: "jpg", background: "#808080" }, [128, 128, 128]],
  ])("shows around and through one ink on transparency, with %j", async (options, background) => {
    const pixels = pointsOf(SOURCE).flatMap(([x]) => [0, x < 128 ? 255 : 0]);
    const ink = sharp(Uint8Array.from(pixels), { raw: { ...SOURCE, channels: 2 } }).toColourspace("b-w");
    const changes = { srcPath: await save(ink, "ink.png"), scaleX: 1, scaleY: 1, rotation: 10 };

    const file = await render(changes, options);

    expect(pixelAt(file, 70, 70)).toEqual([0, 0, 0, 255].slice(0, file.channels));
    for (const x of [130, 199]) expect(pixelAt(file, x, 80)).toEqual(background);
    expect(pixelAt(await render({ offsetY: 999 }, options), 9, 9)).toEqual(background);
  });

  it.each(["srgb", "b-w", "rgb16", "cmyk"])("keeps its colour beside an upright %s source", async (space) => {
    const srcPath = await save(map().toColourspace(space), "source.tif");
    const file = await render({ srcPath, scaleX: 1 }, { background: "#08f" });
    expect(pixelAt(file, 0, 0)).toEqual([0, 136, 255, 255]);
  });

  it.each([0, 33])(
    "leaves no dark seam along white ink that is scaled and turned by %i°",
    async (rotation) => {
      const pixels = pointsOf(SOURCE).flatMap(([x]) => Array(4).fill(x < 128 ? 255 : 0));
      const srcPath = await save(
        sharp(Uint8Array.from(pixels), { raw: { ...SOURCE, channels: 4 } }),
        "ink.png",
      );

      const onWhite = { format: "jpg", background: "#ffffff" } as const;
      const file = await render({ srcPath, scaleX: 1.3, scaleY: 1.3, rotation }, onWhite);

      expect(file.data.reduce((darkest, value) => Math.min(darkest, value))).toBeGreaterThan(250);
    },
  );
});

describe("a shape", () => {
  it.each<[BoardClipShape, area: number]>([
    [{ kind: "circle" }, Math.PI * 50 ** 2],
    [{ kind: "roundedRect", radius: 25 }, 100 ** 2 - (4 - Math.PI) * 25 ** 2],
    [{ kind: "octagon", cutDepth: 0.25, rotation: 0 }, 100 ** 2 - 2 * 25 ** 2],
    [{ kind: "octagon", cutDepth: 0.2, rotation: 45 }, 2 * Math.SQRT2 * 40 ** 2],
  ])("keeps the area of %j, and cuts the board's colour too", async (clipShape, area) => {
    const file = await render({ clipShape, offsetY: -50 }, { canvas: SQUARE, background: "#f00" });

    const opaque = pointsOf(SQUARE).reduce((sum, [x, y]) => sum + pixelAt(file, x, y)[3]! / 255, 0);
    expect(opaque / area).toBeCloseTo(1, 2);
    expect(pixelAt(file, 1, 98)[3]).toBe(0);
    expect(pixelAt(file, 50, 30)).toEqual([128, 188, 77, 255]);
    expect(pixelAt(file, 50, 80)).toEqual([255, 0, 0, 255]);
  });

  it("shows the background around it in a JPEG, and leaves an oblong canvas whole", async () => {
    const circle = { clipShape: { kind: "circle" }, scaleY: 4 } as const;
    expect(pixelAt(await render(circle, { canvas: SQUARE, format: "jpg" }), 1, 1)).toEqual([255, 255, 255]);
    expect(pixelAt(await render(circle), 1, 1)[3]).toBe(255);
  });
});

describe("bleed", () => {
  const sides = { top: 10, right: 20, bottom: 30, left: 75 };
  const turned = { rotation: 30, offsetX: -40 };

  it.each(["mirror", "extend"] as const)("in mode %s is the tiles that the board previews", async (mode) => {
    const cut = await render(turned);
    const file = await render(turned, { bleed: { ...sides, mode } });

    const source = { x: 0, y: 0, ...CANVAS };
    const middle = { source, dest: { x: 75, y: 10, ...CANVAS }, flipX: false, flipY: false };
    const wrong = [middle, ...buildBleedTiles(CANVAS, { ...sides, mode })].filter(
      ({ source, dest, flipX, flipY }) =>
        pointsOf(dest).some(([x, y]) => {
          const column = (flipX ? dest.width - 1 - x : x) % source.width;
          const row = (flipY ? dest.height - 1 - y : y) % source.height;
          return (
            `${pixelAt(file, dest.x + x, dest.y + y)}` !==
            `${pixelAt(cut, source.x + column, source.y + row)}`
          );
        }),
    );
    expect(file).toMatchObject({ width: 295, height: 190 });
    expect(wrong).toEqual([]);
  });

  it.each([
    { gapPx: 3, rotation: 0, alpha: 255 },
    { gapPx: 3, rotation: 180, alpha: 255 },
    { gapPx: 9, rotation: 0, alpha: 0 },
  ])("stretches the image across a gap only if no board shows it: %j", async ({ gapPx, rotation, alpha }) => {
    const canvas = { width: 3000, height: SOURCE.height + 2 * gapPx };
    const file = await render({ rotation }, { canvas, bleed: { ...sides, mode: "extend" } });

    const middle = sides.left + canvas.width / 2;
    expect([0, file.height - 1].map((y) => pixelAt(file, middle, y)[3])).toEqual([alpha, alpha]);
    expect(pixelAt(file, middle, sides.top + gapPx + 64)).toEqual(
      rotation ? [127, 126, 77, 255] : [128, 128, 77, 255],
    );
  });

  it.each([
    [undefined, [255, 255, 255, 255]],
    ["#0a141e", [10, 20, 30, 255]],
  ])("of the colour %s is opaque, and so is the picture in it", async (background, color) => {
    const file = await render({}, { bleed: { ...sides, mode: "color" }, background });
    expect([pixelAt(file, 0, 0), pixelAt(file, 294, 189), pixelAt(file, 75, 10)]).toEqual([
      color,
      color,
      color,
    ]);
    expect(pixelAt(file, 75, 21)).toEqual([28, 0, 77, 255]);
  });
});
