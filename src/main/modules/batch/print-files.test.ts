/*
 * Runs several tools over one noisy picture of 300 dpi, once for PNG and once for JPEG, and
 * inspects the files they make. Each entry of the table hides how its tool is called, be it a
 * service, a task or a request, and gives plain buffers. So a single test body can hold them all
 * to the same two rules: the density survives, and JPEG keeps its colour at full resolution.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { testBoard } from "@kit/boards";
import { openTestDb } from "@kit/db";
import { densitiesIn, noisePicture } from "@kit/images";
import { request } from "@kit/shell";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { useToolModel } from "@kit/tool-models";
import { listFiles } from "@kit/tree";
import { sharp } from "@main/lib/sharp";
import { compressPngBestEffort, compressToJpgThreshold } from "@main/services/compress";
import { removeBgService } from "@main/services/removebg";
import { superResService } from "@main/services/superres";
import { ZERO_BLEED } from "@shared/constants";
import type { OutputFormat, RemoveBgTune } from "@shared/types";
import { expect, it } from "vitest";
import { renderBoard } from "../convert/export/render";
import { RemoveBgTask, registerRemoveBgIpc } from "../removebg";
import { SuperResTask } from "../superres";

const SIZE = { width: 64, height: 64 };
/**
 * JPEG has no transparency, so a solid background suits both formats.
 */
const TUNE: RemoveBgTune = {
  alphaCutoff: 0,
  featherPx: 0,
  background: { kind: "solid", color: "#ffffff" },
  format: "png",
};

type Tool = (path: string, format: OutputFormat) => Promise<Buffer[]>;

const filesIn = (dir: string) => listFiles(dir).map((name) => readFileSync(join(dir, name)));

const TOOLS: Record<string, Tool> = {
  async "the board"(srcPath, format) {
    // The mirrored board is there because a flip must not lose the density either.
    const boards = [testBoard({ srcPath }), testBoard({ srcPath, flipX: true })];
    return Promise.all(
      boards.map((board) => renderBoard(board, SIZE, ZERO_BLEED, { format, jpgQuality: 85 })),
    );
  },
  async compressing(path, format) {
    const compress = format === "png" ? compressPngBestEffort : compressToJpgThreshold;
    return [(await compress(readFileSync(path), 8000)).buf];
  },
  async enlarging(path, format) {
    await useToolModel(superResService);
    // A folder of its own for each call, so that `filesIn` finds nothing from the other format.
    const outputDir = tempDir();
    await runTask(new SuperResTask({ paths: [path], outputDir, scale: 2, mode: "upscale", format }));
    return filesIn(outputDir);
  },
  async "cutting out, retuned or on a board"(path, format) {
    await useToolModel(removeBgService);
    const outputDir = tempDir();
    const { items } = await runTask(new RemoveBgTask({ paths: [path], outputDir, ...TUNE, format }));
    // Read before the retuned save, which could otherwise write over these bytes unseen.
    const first = filesIn(outputDir);
    await request("removebg:retune-save", { ...items[0]!, tune: { ...TUNE, format } });
    const [onBoard] = await request("removebg:cutout", { items: [{ ...testBoard(), path }] });
    return [...first, ...filesIn(outputDir), readFileSync(onBoard!.ok ? onBoard!.srcPath! : "")];
  },
};

it.each(Object.entries(TOOLS))(
  "%s keeps the density of the source, and the colour of fine lines",
  async (_, tool) => {
    openTestDb();
    registerRemoveBgIpc();
    const path = join(tempDir(), "a.png");
    await noisePicture(SIZE.width, SIZE.height).withMetadata({ density: 300 }).toFile(path);

    // The PNG run has ended before the JPEG run starts, since each `await` is finished in turn.
    const files = [...(await tool(path, "png")), ...(await tool(path, "jpg"))];

    // Without any files the next comparison would be of two empty lists, and pass.
    expect(files.length).toBeGreaterThan(1);
    // Each list must be exactly one 300, so a missing density fails, and so does a second one.
    expect(files.map(densitiesIn)).toEqual(files.map(() => [300]));
    const headers = await Promise.all(files.map((file) => sharp(file).metadata()));
    // Chroma subsampling is a matter of JPEG; PNG headers would only add `undefined` to the set.
    const jpegs = headers.filter(({ format }) => format === "jpeg");
    // As sets, this fails for a single JPEG with reduced colour, and also when there is no JPEG at
    // all. With 4:2:0, four pixels would share one colour and thin coloured lines would smear.
    expect(new Set(jpegs.map(({ chromaSubsampling }) => chromaSubsampling))).toEqual(new Set(["4:4:4"]));
  },
);
