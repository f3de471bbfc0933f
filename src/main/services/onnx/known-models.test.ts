/*
 * Exercises the deferred opening of model files with real files and model threads. The setup opens
 * the test's file once, which notes it as working, so a later load of the unchanged file opens
 * nothing until the first run. Spies on `OnnxModel.load` count the real openings or make them
 * fail.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { upscaler } from "@kit/tool-models";
import { beforeEach, expect, it, vi } from "vitest";
import { loadOnCpu } from "./devices";
import { OnnxModel } from "./onnx-model";

const ONE_PIXEL = { input: { data: new Float32Array(3), dims: [1, 3, 1, 1] } };
let path: string;

async function load(): Promise<OnnxModel> {
  const model = await loadOnCpu(path);
  afterTest(() => model.release());
  return model;
}

function watchOpenings() {
  const openings = vi.spyOn(OnnxModel, "load");
  afterTest(() => openings.mockRestore());
  return openings;
}

beforeEach(async () => {
  path = join(tempDir(), "model.onnx");
  writeFileSync(path, upscaler());
  await load();
});

it("opens a file that has worked before only for its first run, and answers runs that a release follows", async () => {
  const openings = watchOpenings();
  const [used, unused] = [await load(), await load()];
  await unused.release();
  await expect(unused.run(ONE_PIXEL)).rejects.toThrow("模型已释放");
  expect([used.inputNames, openings.mock.calls.length]).toEqual([["input"], 0]);

  // Both runs share one pending load, hence a single opening. The release must come last: it
  // refuses later runs at once, but waits for that load before it stops the thread.
  const [first, second] = await Promise.all([used.run(ONE_PIXEL), used.run(ONE_PIXEL), used.release()]);

  expect([first.dims, second.dims, openings.mock.calls.length]).toEqual([[1, 3, 4, 4], [1, 3, 4, 4], 1]);
});

it("judges a changed file at once, and never runs it in the place of the old one", async () => {
  const waiting = await load();
  writeFileSync(path, "no model");

  await expect(waiting.run(ONE_PIXEL)).rejects.toThrow("模型文件已被替换或移走");
  await expect(load()).rejects.toThrow();
});

it("tries again after a failed opening, and no longer trusts the file until one succeeds", async () => {
  const model = await load();
  const openings = watchOpenings().mockRejectedValue(new Error("out of memory"));
  await expect(model.run(ONE_PIXEL)).rejects.toThrow("out of memory");
  // The failed run has already struck the file off the list, so this load opens it at once and
  // meets the same error.
  await expect(load()).rejects.toThrow("out of memory");

  openings.mockRestore();
  expect((await model.run(ONE_PIXEL)).dims).toEqual([1, 3, 4, 4]);
});
