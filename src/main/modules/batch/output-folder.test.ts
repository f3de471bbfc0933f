/*
 * Pins down which name an output gets and which files on disk it may replace. Most cases lay out a
 * small folder, open an `OutputFolder` on it, write through it and compare the whole tree, so a
 * lost or stray file shows as well. Two send a batch through `forEachInput`, to see what an input
 * that fails does to the others. `listReplaced` is asked for its forecast, which must follow the
 * same naming rules without touching the disk.
 */
import { randomUUID } from "node:crypto";
import { existsSync, renameSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { openTestDb, useLibraryRoot } from "@kit/db";
import { runTask } from "@kit/tasks";
import { tempDir } from "@kit/temp";
import { listFiles, readTree, writeTree } from "@kit/tree";
import { pickStageDir, stageFilesFromPaths } from "@main/services/staging";
import type { TaskContext } from "@main/services/task";
import { outputStem } from "@shared/output-names";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { forEachInput, listReplaced, OutputFolder } from "./index";

// Vitest takes a function returned from `beforeEach` as a cleanup, so `void` drops whatever
// `openTestDb` gives back.
beforeEach(() => void openTestDb());
afterEach(() => vi.restoreAllMocks());

/**
 * Each claim comes after the previous write, so it sees that file on the disk. The number in the
 * content tells which claim made a file.
 */
async function writeAll(output: OutputFolder, stems: string[]): Promise<void> {
  for (const [index, stem] of stems.entries()) {
    await output.write(output.claim(stem, ".png"), Buffer.from(`output ${index}`));
  }
}

// `{n}` counts from one and is padded to three digits: index 2 gives "003", index 999 gives
// "1000". The dollar signs must come through literally, though `String.replace` would read them as
// patterns, and "con" is a reserved device name on Windows.
it.each([
  ["{n}-{name}", "a.b.webp", 2, "003-a.b"],
  ["{name}_{n}", "scan", 999, "scan_1000"],
  ["{name}_x{scale}", "price$$ $&.png", 0, "price$$ $&_x4"],
  ["../{name}", "猫.png", 0, ".._猫"],
  ["{name}", "con.jpg", 0, "_con"],
  ["", "a.png", 0, "file"],
])("fills the template %j for %s", (template, filename, index, stem) => {
  expect(outputStem(template, { filename, index }, { scale: 4 })).toBe(stem);
});

it("keeps the outputs of one run apart, whatever their letter case, and replaces other files", async () => {
  const dir = writeTree(tempDir(), { "x.png": "an earlier run" });

  // With no inputs, "x" replaces the earlier file. "X" counts as the same name and becomes "X_2".
  // The last "x" finds 1, 2 and 3 claimed and gets 4.
  await writeAll(await OutputFolder.open(dir, []), ["x", "x_3", "X", "x"]);

  expect(readTree(dir)).toEqual({
    "x.png": "output 0",
    "x_3.png": "output 1",
    "X_2.png": "output 2",
    "x_4.png": "output 3",
  });
});

it("spares the inputs and the originals of staged inputs, also behind a link to their folder", async () => {
  const dir = writeTree(tempDir(), { "a.png": "input", "a_2.png": "input too", "b.png": "original" });
  const link = join(tempDir(), "link");
  // Windows makes a junction without special rights; other systems ignore this argument.
  symlinkSync(dir, link, "junction");
  const stageDir = pickStageDir();
  await stageFilesFromPaths(stageDir, [join(dir, "b.png")]);
  const inputs = [join(dir, "a.png"), join(dir, "a_2.png"), join(stageDir, "b.png")];

  // "A" meets the input "a.png", then "a_2.png", and ends at 3. "b" meets the original of the
  // staged copy, which is no input path itself.
  await writeAll(await OutputFolder.open(link, inputs), ["A", "b"]);

  expect(readTree(dir)).toEqual({
    "a.png": "input",
    "a_2.png": "input too",
    "b.png": "original",
    "A_3.png": "output 0",
    "b_2.png": "output 1",
  });
});

it("makes up no name that another of the user's files beside the inputs has", async () => {
  const dir = writeTree(tempDir(), { "a.png": "input", "a_2.png": "another design" });

  // "a.png" is an input, and "a_2.png" exists in a folder that holds inputs, so a made-up name
  // must pass it by.
  await writeAll(await OutputFolder.open(dir, [join(dir, "a.png")]), ["a"]);

  expect(readTree(dir)).toEqual({ "a.png": "input", "a_2.png": "another design", "a_3.png": "output 0" });
});

it("replaces no file of the library", async () => {
  const root = writeTree(useLibraryRoot(), { "A/A_T_000001.png": "archived" });

  // The plain name would be replaced in an ordinary folder; here it is passed over because the
  // folder lies in the library.
  await writeAll(await OutputFolder.open(join(root, "A"), []), ["A_T_000001"]);

  expect(readTree(root)).toEqual({ "A/A_T_000001.png": "archived", "A/A_T_000001_2.png": "output 0" });
});

it("leaves an unchanged input where it lies, and copies its namesake beside it", async () => {
  const dir = writeTree(tempDir(), { "a.png": "here", "sub/a.png": "elsewhere" });
  const inputs = [join(dir, "sub", "a.png"), join(dir, "a.png")];
  const output = await OutputFolder.open(dir, inputs);

  // The first input isn't the "a.png" of this folder and moves on to "a_2.png". The second is that
  // very file, so it keeps its name and `copy` writes nothing.
  for (const input of inputs) await output.copy(output.claimForCopy("a", ".png", input), input);

  expect(readTree(dir)).toEqual({ "a.png": "here", "a_2.png": "elsewhere", "sub/a.png": "elsewhere" });
});

it("goes no further once its folder is renamed, and names what was not processed", async () => {
  const dir = join(tempDir(), "out");
  const moved = `${dir}-moved`;
  const run = async (ctx: TaskContext) => {
    const output = await OutputFolder.open(dir, []);
    // One worker makes the order certain: "1.png" is written before the folder is renamed.
    const batch = { paths: ["1.png", "2.png", "3.png"], output, workers: 1, action: "", failure: "" };
    return forEachInput(ctx, batch, async ({ filename, index }) => {
      // The second input fails in its write, the third in the check before its work. Both must
      // give the same message.
      if (index === 1) renameSync(dir, moved);
      await output.write(filename, Buffer.from("done"));
    });
  };

  const error = `没有处理：输出目录已被改名、移动或删除（${dir}）`;
  expect(await runTask({ type: "compress", run })).toEqual([
    { file: "2.png", error },
    { file: "3.png", error },
  ]);
  // The old path must stay absent: a write that made the folder anew would split the outputs.
  expect([existsSync(dir), readTree(moved)]).toEqual([false, { "1.png": "done" }]);
});

it("refuses a name that the disk can't hold before the work, and goes on with the others", async () => {
  const dir = tempDir();
  // On Linux a Chinese character counts as three.
  const longest = process.platform === "linux" ? "图".repeat(80) : "a".repeat(240);
  const run = async (ctx: TaskContext) => {
    const output = await OutputFolder.open(dir, []);
    const paths = [`${longest}.png`, "b.png"];
    const batch = { paths, output, workers: 1, action: "", failure: "" };
    return forEachInput(ctx, batch, async (input) => {
      // The plain name has 240 + 4 = 244 units and fits into 255. The suffix adds 12 and makes
      // 256, one too many, so the second claim throws.
      for (const template of ["{name}", "{name}_enlarged_x4"])
        output.claim(outputStem(template, input), ".png");
    });
  };

  const error = "没有处理：输出的文件名太长，请缩短原文件名或文件名模板后重试";
  expect(await runTask({ type: "compress", run })).toEqual([{ file: `${longest}.png`, error }]);
  const names = [`${longest}_enlarged_x4.png`];
  // The forecast takes names without the length check of `claim`, so a name that is too long is
  // simply not there to be replaced.
  expect(await listReplaced({ outputDir: dir, names, inputPaths: [] })).toEqual([]);
});

it("clears away what a kill left in the folder, and not what another computer is writing", async () => {
  const dir = writeTree(tempDir(), { [`.${randomUUID()}.tmp`]: "half", "a.tmp": "the user's" });

  await OutputFolder.open(dir, []);
  // The temporary file is fresh, so it may belong to a run elsewhere and stays.
  expect(listFiles(dir)).toHaveLength(2);

  // Moves the clock 61 seconds on instead of waiting, so that the leftover counts as abandoned.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() + 61_000);
  await OutputFolder.open(dir, []);
  expect(listFiles(dir)).toEqual(["a.tmp"]);
});

it("names beforehand what a run would replace, and leaves no trace", async () => {
  const dir = writeTree(tempDir(), { "x.png": "earlier", "x_2.png": "earlier", "y.png": "another design" });
  const names = ["x.png", "x.png", "new.png"];

  expect(await listReplaced({ outputDir: dir, names, inputPaths: [] })).toEqual(["x.png", "x_2.png"]);
  // With "x.png" as an input, the two namesakes pass over "x_2.png" as well and get 3 and 4, which
  // don't exist yet.
  expect(await listReplaced({ outputDir: dir, names, inputPaths: [join(dir, "x.png")] })).toEqual([]);
  expect(await listReplaced({ outputDir: join(dir, "new"), names, inputPaths: [] })).toEqual([]);
  expect(listFiles(dir)).toEqual(["x.png", "x_2.png", "y.png"]);
});
