/*
 * Times how fast the app's file protocol serves pictures: many small thumbnails, then one large
 * original. The files lie in a folder under the library root and are written before the clock
 * starts, so only the loading counts.
 */
import { randomBytes } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { useLibraryRoot } from "@kit/db";
import { installTestShell } from "@kit/shell";
import { registerFileProtocol } from "@main/file-protocol";
import { runWorkerPool } from "@main/services/task";
import { heading, reportLongRun } from "./tools";

/** A browser keeps this many requests to one origin in flight. */
const CONNECTIONS = 6;

const shell = installTestShell();
const folder = join(useLibraryRoot(), "_thumbnails", "A", "T");
mkdirSync(folder, { recursive: true });
registerFileProtocol();

function makeFile(name: string, sizeBytes: number): string {
  writeFileSync(join(folder, name), randomBytes(sizeBytes));
  // The pathname of a file URL is already escaped, so spaces and the like in the folder's path
  // survive.
  return `gravomi-file://${pathToFileURL(join(folder, name)).pathname}`;
}

async function load(url: string): Promise<void> {
  const response = await shell.fetchFile(url);
  if (!response.ok) throw new Error(`${response.status} for ${url}`);
  // Reads the body to its end and drops it; a response can be there before its bytes have been
  // read.
  await response.body!.pipeTo(new WritableStream());
}

const thumbnails = Array.from({ length: 2000 }, (_, index) => makeFile(`${index}.webp`, 15_000));
const original = makeFile("original.png", 50 * 1024 * 1024);

heading("Files for the pages");
await reportLongRun("2,000 thumbnails", () => runWorkerPool(CONNECTIONS, thumbnails, load));
await reportLongRun("one picture of 50 MiB", () => load(original));
