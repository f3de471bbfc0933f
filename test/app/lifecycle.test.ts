import { cpSync } from "node:fs";
import { join } from "node:path";
import { startApp } from "@kit/app";
import { faultyDisk } from "@kit/faulty-disk";
import { makeImages } from "@kit/images";
import { makeLibrary } from "@kit/library";
import { tempDir } from "@kit/temp";
import { listFiles, writeTree } from "@kit/tree";
import { expect, it } from "vitest";

/** An application with one import held at its second picture until `resume`, and a second one queued. */
async function startBusyApp() {
  const disk = faultyDisk({ pauseAt: "A_T_DOG_000002.webp" });
  const app = await startApp({ env: disk.env });
  const { root, shops } = await makeLibrary(app);
  const folder = tempDir();
  await makeImages(folder, 5);

  const run = () => app.request("import:run", { folder, ...shops[0].target });
  await Promise.all([run(), run(), disk.paused()]);
  return { app, root, disk };
}

it("brings the first window to the front at a second start, which ends", async () => {
  const first = await startApp();

  const second = await startApp({ userData: first.userData });

  expect(await second.exited).toBe(0);
  expect(await second.shell.windows()).toEqual([]);
  await expect.poll(first.shell.windows).toEqual([{ timesFocused: 1 }]);
});

it("marks the executing and the queued task as interrupted after a crash", async () => {
  const { app: crashed } = await startBusyApp();
  await crashed.kill();

  const app = await startApp({ userData: crashed.userData });

  const interrupted = { status: "failed", errorCode: "E_TASK_INTERRUPTED" };
  expect(await app.request("tasks:history", {})).toMatchObject([interrupted, interrupted]);
  expect(await app.request("tasks:startup-interrupted")).toHaveLength(2);
});

it("sweeps the downloads that a quit left unfinished, and no model", async () => {
  const userData = writeTree(tempDir(), {
    "models/vision.onnx.tmp": "",
    "removebg/u2net-onnx.onnx.tmp": "",
    "removebg/mine.onnx": "",
  });

  await startApp({ userData });

  expect(["models", "removebg"].flatMap((folder) => listFiles(join(userData, folder)))).toEqual([
    "mine.onnx",
  ]);
});

it("ends its tasks in order when it quits, and says at the next start how much was left out", async () => {
  const { app: stopped, disk } = await startBusyApp();
  await stopped.shell.requestQuit();
  disk.resume();
  expect(await stopped.exited).toBe(0);

  const app = await startApp({ userData: stopped.userData });

  expect(await app.request("tasks:startup-interrupted")).toMatchObject([
    { type: "import", progressDone: 2, progressTotal: 5 },
    { type: "import", progressDone: 0, progressTotal: 5 },
  ]);
  expect(await app.request("sync:startup-check")).toMatchObject({ ok: true });
});

it.skipIf(process.platform === "win32")("works and ends while the library's drive is silent", async () => {
  const disk = faultyDisk();
  const app = await startApp({ env: disk.env });
  const { root, images } = await makeLibrary(app, { images: 1 });
  const { id, name, thumbPath } = images[0]!;
  disk.silence(root);

  expect(await app.request("images:detail", { id })).toMatchObject({ name, proxyPath: "" });
  expect(await app.request("library:status")).toMatchObject({ configured: true, exists: false });
  expect(await app.fetchFile(`gravomi-file://${thumbPath}`)).toMatchObject({ status: 500 });
  // The boards, which need no library, keep their pictures here.
  writeTree(app.userData, { "proxies/board.png": "" });
  expect(await app.fetchFile(`gravomi-file://${app.userData}/proxies/board.png`)).toMatchObject({
    status: 200,
  });
  const elsewhere = { outputDir: tempDir(), names: ["a.png"], inputPaths: [] };
  writeTree(elsewhere.outputDir, { "a.png": "" });
  expect(await app.request("fs:list-replaced", elsewhere)).toEqual(["a.png"]);
  await app.stop();
});

it.skipIf(process.platform === "win32")("shows a library whose predecessor's drive is silent", async () => {
  const disk = faultyDisk();
  const app = await startApp({ env: disk.env });
  const { root, images } = await makeLibrary(app, { images: 1 });
  const { thumbPath } = images[0]!;
  const moved = tempDir();
  cpSync(root, moved, { recursive: true });
  expect(await app.fetchFile(`gravomi-file://${thumbPath}`)).toMatchObject({ status: 200 });
  await app.request("settings:set", { libraryRoot: moved });
  disk.silence(root);

  const movedThumb = thumbPath.replace(root, moved);
  expect(await app.fetchFile(`gravomi-file://${movedThumb}`)).toMatchObject({ status: 200 });
  expect(await app.fetchFile(`gravomi-file://${thumbPath}`)).toMatchObject({ status: 500 });
});

it.skipIf(process.platform === "win32")(
  "opens its window after a crash while the drive is silent",
  async () => {
    const { app: crashed, root, disk } = await startBusyApp();
    await crashed.kill();
    disk.silence(root);

    const app = await startApp({ userData: crashed.userData, env: disk.env });

    expect(await app.request("library:status")).toMatchObject({ configured: true, exists: false });
  },
);
