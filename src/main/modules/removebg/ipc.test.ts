/*
 * Runs background removal from request to written file, against a temporary database, temporary
 * folders and small test models. Batches go through `RemoveBgTask`, while boards and retuning go
 * through the IPC channels, so both routes share the module state and the service's model.
 * Retuning depends on a finished batch: its tests run one first, then ask for previews or saves by
 * source path and index. What is left on disk is checked as closely as what is answered, since
 * masks, outputs and board proxies each have their own rules for when they go.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join, relative } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { BLACK_INK, DESIGNS, drawDesign, makeDesign, WHITE_LETTERING } from "@kit/designs";
import { makeImage, makePrint, pixelAt } from "@kit/images";
import { request, testShell } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { cornerRemover, useToolModel } from "@kit/tool-models";
import { listFiles, writeTree } from "@kit/tree";
import { drawSvg } from "@main/lib/sharp";
import { connectionState } from "@main/services/connection-state";
import { removeBgService } from "@main/services/removebg";
import { settingsService } from "@main/services/settings";
import { TaskCancelledError } from "@main/services/task";
import type { RemoveBgParams, RemoveBgTune } from "@shared/types";
import { shell } from "@shell/index";
import sharp from "sharp";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { purgeRemoveBgLeftovers, RemoveBgTask, registerRemoveBgIpc } from "./index";
import { BatchMasks } from "./masks";
import { removeBgModuleState } from "./state";

/**
 * Asks for JPEG on a transparent background, and the tests expect PNG from it: transparency wins
 * over the format.
 */
const CLEAR: RemoveBgTune = {
  alphaCutoff: 0,
  featherPx: 0,
  background: { kind: "transparent" },
  format: "jpg",
};
/**
 * With a solid background the JPEG stands, so an output's extension tells which of the two tunes
 * made it.
 */
const ON_BLUE: RemoveBgTune = { ...CLEAR, background: { kind: "solid", color: "#0000ff" } };

let dir: string;

beforeEach(async () => {
  openTestDb();
  registerRemoveBgIpc();
  // The module state outlives a test. Left as it was, the retuning test that expects no result
  // before the first batch would find one.
  removeBgModuleState.lastBatch = null;
  dir = tempDir();
  await useToolModel(removeBgService);
});

const print = (name: string) => makePrint(join(dir, name), { width: 100, height: 50 });
/**
 * The given params are spread last, so a test can replace any of the defaults, including the
 * output folder.
 */
const batch = (params: Partial<RemoveBgParams>) =>
  new RemoveBgTask({ paths: [], outputDir: tempDir(), ...CLEAR, ...params });
/**
 * The size of 1×1 that goes in is not the size of the proxy that comes out, which follows from the
 * picture; see the 540×1080 below.
 */
const cutOut = (...items: { path: string; name: string }[]) =>
  request("removebg:cutout", { items: items.map((item) => ({ ...item, proxyWidth: 1, proxyHeight: 1 })) });
/**
 * Looks through the whole temp folder and not just the newest batch's, so masks left by an earlier
 * batch would show up too.
 */
const masks = () => listFiles(shell.info.tempDir).map((path) => basename(path));

describe("a batch", () => {
  it("keeps namesakes apart, honours an override, and has written its masks when it ends", async () => {
    // In the replacement string of `String.replace`, `$&` stands for the matched text. A template
    // filled in that way would give `{name}_cutout` for the last picture instead of `$&_cutout`.
    const paths = [
      await print("a/x.png"),
      join(dir, "gone.png"),
      await print("b/x.png"),
      await print("$&.png"),
    ];

    const summary = await runTask(
      batch({ paths, overrides: [{ path: paths[3]!, background: ON_BLUE.background }] }),
    );

    // Masks are numbered by place in `paths`, not by success: index 1 belongs to the missing file,
    // which fails before there is a mask. They must be on disk by now without any waiting, because
    // the page asks for previews at once.
    expect(masks()).toEqual(["0.mask", "2.mask", "3.mask"]);
    expect(summary).toMatchObject({ total: 4, succeeded: 3, failed: [{ file: "gone.png" }] });
    // Both pictures named x want `x_cutout.png`, and the later one gets `_2`. The override changes
    // the background alone, yet the last name ends in `.jpg`, since the batch's format then
    // applies.
    expect(summary.items).toEqual([
      { file: "x.png", outputName: "x_cutout.png", srcPath: paths[0], maskIndex: 0 },
      { file: "x.png", outputName: "x_cutout_2.png", srcPath: paths[2], maskIndex: 2 },
      { file: "$&.png", outputName: "$&_cutout.jpg", srcPath: paths[3], maskIndex: 3 },
    ]);
    expect(listFiles(summary.outputDir)).toEqual(["$&_cutout.jpg", "x_cutout.png", "x_cutout_2.png"]);
  });

  it("leaves no masks when it is cancelled, neither its own nor those of the batch before", async () => {
    const paths = [await print("a.png"), await print("b.png")];
    await runTask(batch({ paths }));

    // Cancels only after one picture is done, so that this batch has had a mask of its own to
    // clean up.
    const running = runTask(batch({ paths }), { onProgress: ({ done }, cancel) => done > 0 && cancel() });

    await expect(running).rejects.toThrow(TaskCancelledError);
    // Lists the folder directly, because an empty batch folder left behind would not show in a
    // list of files.
    expect(readdirSync(shell.info.tempDir)).toEqual([]);
  });
});

it("keeps the newest masks within a limit", async () => {
  const kept = await BatchMasks.create(250);
  const mask = { data: new Uint8Array(100), width: 10, height: 10, channels: 1 } as const;

  // Each mask takes 100 bytes of the 250. Keeping 0 a second time moves it behind 1, so the order
  // is 1, 0 when 2 arrives; the total of 300 is too much, and 1 goes as the oldest.
  for (const index of [0, 1, 0, 2]) await kept.keep(index, mask);

  expect(masks()).toEqual(["0.mask", "2.mask"]);
  // At 300 bytes this mask is over the limit alone. The total of 500 falls to 400 and 300 as 0 and
  // 2 go, then to 0 as the new one is dropped as well, before it was ever written.
  await kept.keep(3, { ...mask, data: new Uint8Array(300), width: 30 });
  expect(masks()).toEqual([]);
});

describe("on the page and on the board alike", () => {
  beforeEach(async () => {
    const removebgModelPath = join(tempDir(), "model.onnx");
    writeFileSync(removebgModelPath, cornerRemover());
    // The path has to be in the settings before the reload, which makes the service take up this
    // model in place of the one from the outer setup.
    settingsService.update({ removebgModelPath });
    await removeBgService.reload();
  });

  // A board's request carries no tune. The page's feather is set to 0.5 here so that the two files
  // can be compared byte for byte.
  async function cutOutBothWays(path: string) {
    const page = await runTask(batch({ paths: [path], featherPx: 0.5 }));
    const [board] = await cutOut({ path, name: "a.png" });
    return { page, board: board! };
  }

  /** The share of the source's solid ink that the cut-out has lost, and how many pixels it has gained. */
  async function compareInk(source: string, cutout: string) {
    // One byte for each pixel, so the same index means the same pixel in both files as long as
    // their sizes agree.
    const alphaOf = (path: string) => sharp(path).extractChannel("alpha").raw().toBuffer();
    const [before, after] = [await alphaOf(source), await alphaOf(cutout)];
    // Only fully opaque pixels count as solid ink, and one is lost when less than half of its
    // opacity is left. Soft edges are thus no part of the share.
    const lost = before.filter((alpha, index) => alpha === 255 && after[index]! < 128);
    return {
      lostShare: lost.length / before.filter((alpha) => alpha === 255).length,
      gained: after.filter((alpha, index) => alpha > before[index]!).length,
    };
  }

  // The border of 40 pixels has the colour of ink, so here the corners belong to the design and
  // not to a background.
  async function makeFramed(path: string): Promise<string> {
    await sharp(await drawDesign(WHITE_LETTERING))
      .extend({ top: 40, right: 40, bottom: 40, left: 40, background: BLACK_INK })
      .toFile(path);
    return path;
  }

  // Returns a maker that takes a path and gives it back, the same shape as the other makers in the
  // table. Whatever the parts don't cover stays transparent.
  const drawing = (parts: string) => async (path: string) => {
    await drawSvg(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300">${parts}</svg>`).toFile(
      path,
    );
    return path;
  };
  // The stroke covers radii 96 to 104. The white within is enclosed by it, and the centre at 150,
  // 150 is the pixel that the cutoff test looks at.
  const makeBubble = drawing(
    `<circle cx="150" cy="150" r="100" fill="#fff" stroke="#000" stroke-width="8"/>`,
  );
  // The white square spans 20 to 36 on both axes, far from the circle, whose edge begins at 90.
  const makeSpark = drawing(
    `<circle cx="150" cy="150" r="60"/><rect x="20" y="20" width="16" height="16" fill="#fff"/>`,
  );

  it.each([
    ...DESIGNS.map((design) => ({ name: design.name, make: (path: string) => makeDesign(path, design) })),
    { name: "lettering in a frame that fills the corners", make: makeFramed },
    { name: "a bubble, white inside its outline", make: makeBubble },
    { name: "a loose piece that the model overlooks", make: makeSpark },
  ])("a cut-out keeps the ink of $name, and its transparency", async ({ make }) => {
    const path = await make(join(dir, "a.png"));

    const { page, board } = await cutOutBothWays(path);

    // `closeTo(0, 2)` allows a difference below 0.005, so less than half a percent of the solid
    // ink may go. No pixel at all may become more opaque than it was in the source.
    expect(await compareInk(path, board.srcPath!)).toEqual({ lostShare: expect.closeTo(0, 2), gained: 0 });
    expect(readFileSync(join(page.outputDir, "a_cutout.png")).equals(readFileSync(board.srcPath!))).toBe(
      true,
    );
  });

  it("a cutoff set by hand removes the white inside an outline", async () => {
    const paths = [await makeBubble(join(dir, "a.png"))];

    // The same bubble keeps its white at a cutoff of 0, as the table above checks. A cutoff above
    // 0 is what lets the centre go.
    const { outputDir } = await runTask(batch({ paths, alphaCutoff: 30 }));

    expect(await pixelAt(join(outputDir, "a_cutout.png"), 150, 150)).toEqual([0, 0, 0, 0]);
  });

  it("a photo with a transparent corner still loses its background", async () => {
    const path = join(dir, "rounded.png");
    // `dest-out` erases what lies under an opaque input, so this black square punches a hole of
    // 8×8 into the bottom right corner.
    const corner = { create: { width: 8, height: 8, channels: 4, background: "#000000" } } as const;
    await sharp(await makeImage(join(dir, "red.png"), { width: 40, height: 40 }))
      .extend({ top: 30, right: 30, bottom: 30, left: 30, background: "#808080" })
      .composite([{ input: corner, gravity: "southeast", blend: "dest-out" }])
      .toFile(path);

    const { board } = await cutOutBothWays(path);

    // The picture is 40 + 2 × 30 = 100 pixels wide, so x = 10 lies in the grey band of 30. A few
    // transparent pixels must not make the photo pass for a design that is already cut out.
    expect(await pixelAt(board.srcPath!, 10, 50)).toEqual([0, 0, 0, 0]);
  });

  it("a picture of which nothing is left fails", async () => {
    const path = join(dir, "plain.png");
    await sharp({ create: { width: 60, height: 60, channels: 3, background: "#336699" } }).toFile(path);

    const { page, board } = await cutOutBothWays(path);

    const error = "没有识别到主体，去背景后整张图是空的";
    expect(page).toMatchObject({ succeeded: 0, failed: [{ file: "plain.png", error }] });
    // The board's answer names no file, and the page's folder is empty: the failure is found
    // before anything is written.
    expect([board, listFiles(page.outputDir)]).toEqual([{ name: "a.png", ok: false, error }, []]);
  });
});

describe("retuning", () => {
  const preview = (srcPath: string, maskIndex: number) =>
    request("removebg:retune-preview", { srcPath, maskIndex, tune: CLEAR });

  it("takes only a result of the last batch", async () => {
    const [first, second] = [await print("a.png"), await print("b.png")];
    // Whether there is a batch is checked before the index, so even -1 gets `E_NO_RESULT` here and
    // not `E_PARAM`.
    await expect(preview(first, -1)).rejects.toMatchObject({ code: "E_NO_RESULT" });
    await runTask(batch({ paths: [first] }));
    await runTask(batch({ paths: [second] }));

    expect(await preview(second, 0)).toMatch(/^data:image\/png;base64,/);
    // Index 0 exists in the newest batch too, but for another source. Without comparing the path,
    // the first picture would be cut with the second one's mask.
    await expect(preview(first, 0)).rejects.toThrow("页面上是更早一次的结果");
    await expect(preview(second, 0.5)).rejects.toThrow("没有这张图的抠图结果");
    // The path and index are right, so it is the name alone that is refused: it is none that the
    // batch has written.
    const outside = { srcPath: second, maskIndex: 0, tune: CLEAR, outputName: "../x.png" };
    await expect(request("removebg:retune-save", outside)).rejects.toThrow("非法文件名");
  });

  it("cuts no old shape out of a picture that has taken the source's place", async () => {
    const path = await print("a.png");
    const { outputDir } = await runTask(batch({ paths: [path] }));
    const good = readFileSync(join(outputDir, "a_cutout.png"));
    // Path and size stay the same and only the content differs, so nothing but the digest can tell
    // the two apart.
    await makeImage(path, { seed: 2, width: 100, height: 50 });

    await expect(preview(path, 0)).rejects.toThrow("原图在去背景之后被换过或改过");
    const save = { srcPath: path, maskIndex: 0, tune: CLEAR, outputName: "a_cutout.png" };
    await expect(request("removebg:retune-save", save)).rejects.toThrow("原图在去背景之后被换过或改过");
    expect(readFileSync(join(outputDir, "a_cutout.png"))).toEqual(good);
  });

  it("computes a mask again that was dropped for newer ones", async () => {
    const path = await print("a.png");
    await runTask(batch({ paths: [path] }));
    const [maskFile] = listFiles(shell.info.tempDir);
    rmSync(join(shell.info.tempDir, maskFile!));

    expect(await preview(path, 0)).toMatch(/^data:image\/png;base64,/);
    // The mask may reach the disk after the preview has been answered, hence the wait.
    await vi.waitFor(() => expect(masks()).toEqual(["0.mask"]));
  });

  it("makes no new folder for one result when that of the batch was renamed", async () => {
    const path = await print("a.png");
    const { outputDir } = await runTask(batch({ paths: [path] }));
    renameSync(outputDir, `${outputDir}-moved`);

    const save = { srcPath: path, maskIndex: 0, tune: CLEAR, outputName: "a_cutout.png" };
    await expect(request("removebg:retune-save", save)).rejects.toThrow("输出目录已被改名、移动或删除");
    // Writing the folder anew would put one lone file at the old place, apart from the rest of the
    // batch.
    expect(existsSync(outputDir)).toBe(false);
  });

  it("saves over its own result, but onto no source and no other result", async () => {
    const paths = [await print("x.jpg"), await print("sub/x.png")];
    const source = readFileSync(paths[0]!);
    const overrides = [{ path: paths[1]!, background: ON_BLUE.background }];
    // The output folder is that of the first source and the names get no suffix. The first result
    // is transparent and takes `x.png`; the second is a JPEG, and as `x.jpg` is a source it
    // becomes `x_2.jpg`.
    const { items } = await runTask(batch({ paths, outputDir: dir, filenameTemplate: "{name}", overrides }));
    expect(items.map(({ outputName }) => outputName)).toEqual(["x.png", "x_2.jpg"]);
    // Each save is for the first source, index 0, so `x_2.jpg` is another picture's result in all
    // of them.
    const save = async (outputName: string, tune: RemoveBgTune) =>
      (await request("removebg:retune-save", { srcPath: paths[0]!, maskIndex: 0, tune, outputName }))
        .outputName;

    expect(await save("x.png", { ...ON_BLUE, format: "png" })).toBe("x.png");
    // As a JPEG it can be neither `x.jpg`, a source, nor `x_2.jpg`, the other result. The next
    // save finds `x_3.jpg` among its own results and may write over it.
    expect(await save("x.png", ON_BLUE)).toBe("x_3.jpg");
    expect(await save("x_3.jpg", ON_BLUE)).toBe("x_3.jpg");
    // This name came from retuning and is not in the batch's summary, so it can be revealed only
    // because saving recorded it.
    await request("removebg:reveal-item", { name: "x_3.jpg" });

    // Still blue from the first save: the later JPEG saves left the PNG alone. There are three
    // values because the solid background leaves no alpha channel.
    expect(await pixelAt(join(dir, "x.png"), 0, 0)).toEqual([0, 0, 255]);
    expect(readFileSync(paths[0]!)).toEqual(source);
    expect(testShell().opened).toEqual([{ kind: "reveal", target: join(dir, "x_3.jpg") }]);
  });
});

describe("a board's cut-out", () => {
  it("is upright, has a proxy of the board's size, and survives a failing neighbour", async () => {
    const root = useLibraryRoot();
    const path = join(dir, "photo.jpg");
    // Orientation 6 means that the stored 100×50 is shown turned by a quarter, as 50×100. Scaled
    // to a height of 1080 that gives the 540×1080 expected below.
    await sharp(await print("a.png"))
      .withMetadata({ orientation: 6 })
      .toFile(path);

    const [failed, done] = await cutOut(
      { path: join(dir, "gone.png"), name: "gone.png" },
      { path, name: "a/b:c.png" },
    );

    expect(failed).toMatchObject({ name: "gone.png", ok: false });
    expect(done).toMatchObject({ ok: true, proxyWidth: 540, proxyHeight: 1080 });
    const folder = dirname(done!.srcPath!);
    // The dots in the pattern match either path separator.
    expect(relative(root, folder)).toMatch(/^_proxy.convert-rb.batch-\d+$/);
    // The failed neighbour leaves no file. In the name, slash and colon become underscores, and
    // the extension goes.
    expect(listFiles(folder)).toEqual(["1-a_b_c-cutout.png", "1-a_b_c-proxy.png"]);
    // Rows 70 and 90 exist only in the upright picture, as the stored one is just 50 high.
    expect([(await pixelAt(done!.srcPath!, 25, 70))[3], (await pixelAt(done!.srcPath!, 25, 90))[3]]).toEqual([
      255, 0,
    ]);
  });

  it("goes at the next start, and nothing else does", async () => {
    const path = await print("a.png");
    await cutOut({ path, name: "a.png" });
    // The first cut-out is made before there is a library and the second after it, so the purge
    // has two places to clear: the proxies in the user data and those in the library. The file
    // `0123.jpg` is an ordinary proxy that has to stay.
    const root = writeTree(useLibraryRoot(), { "_proxy/0123.jpg": "" });
    await cutOut({ path, name: "a.png" });

    await purgeRemoveBgLeftovers();

    const left = [root, join(shell.info.userDataDir, "proxies")].map((folder) => listFiles(folder));
    expect(left).toEqual([["_proxy/0123.jpg"], []]);
  });

  it("stays when it may be on the boards of another computer", async () => {
    const theirs = "_proxy/convert-rb/batch-1/a-cutout.png";
    const root = writeTree(useLibraryRoot(), { [theirs]: "" });
    connectionState.libraryOpenOn = "店长";
    // The connection state is shared by the tests, so the name must go again even if this one
    // fails.
    onTestFinished(() => void Object.assign(connectionState, { libraryOpenOn: null }));

    await purgeRemoveBgLeftovers();

    expect(listFiles(root)).toEqual([theirs]);
  });
});
