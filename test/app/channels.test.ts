import { readdirSync, readFileSync } from "node:fs";
import { startApp } from "@kit/app";
import type { IpcChannel } from "@shared/ipc";
import { expect, it } from "vitest";

/** Take a channel off this list when you give it its handler. */
const NOT_YET_HANDLED: IpcChannel[] = [
  "workflow:list",
  "workflow:get",
  "workflow:save",
  "workflow:delete",
  "workflow:run-start",
  "workflow:run-continue",
  "workflow:run-skip",
  "workflow:run-cancel",
  "workflow:run-retry",
  "workflow:run-status",
  "workflow:run-list",
];

it("has a handler for every channel of the catalogue but those listed, and for no other", async () => {
  const expected = catalogueChannels().filter((channel) => !NOT_YET_HANDLED.some((name) => name === channel));
  const app = await startApp();

  const handled = await app.shell.handledChannels();

  expect(handled.toSorted()).toEqual(expected.toSorted());
});

/** The catalogue is types only, so its names are read from its source. */
function catalogueChannels(): string[] {
  const folder = new URL("../../src/shared/ipc/", import.meta.url);
  const sources = readdirSync(folder).map((file) => readFileSync(new URL(file, folder), "utf8"));
  return [...sources.join("\n").matchAll(/"([^"\s]+)": \{\s+args:/g)].map((match) => match[1]!);
}
