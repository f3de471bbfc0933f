import { readdirSync, readFileSync } from "node:fs";
import { startApp } from "@kit/app";
import { expect, it } from "vitest";

it("has a handler for every channel of the catalogue, and for no other", async () => {
  const app = await startApp();

  const handled = await app.shell.handledChannels();

  expect(handled.toSorted()).toEqual(catalogueChannels().toSorted());
});

/** The catalogue is types only, so its names are read from its source. */
function catalogueChannels(): string[] {
  const folder = new URL("../../src/shared/ipc/", import.meta.url);
  const sources = readdirSync(folder).map((file) => readFileSync(new URL(file, folder), "utf8"));
  return [...sources.join("\n").matchAll(/"([^"\s]+)": \{\s+args:/g)].map((match) => match[1]!);
}
