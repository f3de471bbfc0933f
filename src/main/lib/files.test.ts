import { readdirSync, readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";
import { createFileAtomically, writeFileAtomically } from "./files";

it("keeps the old file, and leaves nothing beside it, when a write fails halfway", async () => {
  const path = join(tempDir(), "new folder", "a.txt");
  await writeFileAtomically(path, "old");

  const failing = createFileAtomically(path, async (tempPath) => {
    await writeFile(tempPath, "ne");
    throw new Error("disk full");
  });

  await expect(failing).rejects.toThrow("disk full");
  expect([readdirSync(dirname(path)), readFileSync(path, "utf8")]).toEqual([["a.txt"], "old"]);
});
