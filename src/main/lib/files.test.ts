/*
 * Runs the atomic writer and the writable copy against real temporary folders, then reads the disk
 * to see what is left. The replacement is broken off after part of its text is written.
 */
import { readdirSync, readFileSync, statSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";
import { copyAsWritable, createFileAtomically, writeFileAtomically } from "./files";

it("keeps the old file, and leaves nothing beside it, when a write fails halfway", async () => {
  // This folder does not exist yet, so the first write also relies on missing folders being made.
  const path = join(tempDir(), "new folder", "a.txt");
  await writeFileAtomically(path, "old");

  const failing = createFileAtomically(path, async (tempPath) => {
    await writeFile(tempPath, "ne");
    throw new Error("disk full");
  });

  await expect(failing).rejects.toThrow("disk full");
  expect([readdirSync(dirname(path)), readFileSync(path, "utf8")]).toEqual([["a.txt"], "old"]);
});

it("makes a copy of a read-only file that can be replaced and deleted", async () => {
  const [source, copy] = ["a.png", "b.png"].map((name) => join(tempDir(), name)) as [string, string];
  await writeFile(source, "design", { mode: 0o444 });

  await copyAsWritable(source, copy);

  // 0o200 is the owner's write bit, which the source's 0o444 lacks.
  expect([readFileSync(copy, "utf8"), statSync(copy).mode & 0o200]).toEqual(["design", 0o200]);
});
