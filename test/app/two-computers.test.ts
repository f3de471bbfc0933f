import { startApp } from "@kit/app";
import { faultyDisk } from "@kit/faulty-disk";
import { makeImages } from "@kit/images";
import { importFolder, makeLibrary } from "@kit/library";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";

it("keeps a second computer from writing a library until the seller insists, and spares the first one's files", async () => {
  const disk = faultyDisk({ pauseAt: "A_T_DOG_000001.webp" });
  const first = await startApp({ env: disk.env });
  const { root, shops } = await makeLibrary(first);
  const folder = tempDir();
  await makeImages(folder, 6);
  const firstImport = importFolder(first, folder, shops[0]);
  await disk.paused();

  // Each has its own records, so their stores are two.
  const second = await startApp();
  const elsewhere = await makeLibrary(second, { storeCodes: ["B"] });
  await second.request("settings:set", { libraryRoot: root });
  const { openOn } = await second.request("library:status");
  expect(openOn).toBeTruthy();
  const newFolder = tempDir();
  await makeImages(newFolder, 2, { seed: 50 });
  await expect(importFolder(second, newFolder, elsewhere.shops[0])).rejects.toThrow(`「${openOn}」上使用`);

  await second.request("library:open-anyway");
  expect(await importFolder(second, newFolder, elsewhere.shops[0])).toMatchObject({ imported: 2 });

  disk.resume();
  expect(await firstImport).toMatchObject({ imported: 6, failed: [] });
});

it("lets the second computer write as soon as the first has closed the library", async () => {
  const first = await startApp();
  const { root } = await makeLibrary(first);
  await first.stop();

  const second = await startApp();
  await second.request("settings:set", { libraryRoot: root });

  expect(await second.request("library:status")).toEqual({ configured: true, exists: true, root });
});
