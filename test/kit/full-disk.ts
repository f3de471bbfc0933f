import { writeFileSync } from "node:fs";
import { copyFile, writeFile } from "node:fs/promises";
import { vi } from "vitest";
import { systemError } from "./tree";

/** The next `writeFile` stops after a few bytes. Needs `vi.mock("node:fs/promises", { spy: true })`. */
export function fillDiskDuringNextWrite(): void {
  vi.mocked(writeFile).mockImplementationOnce(async (path) => writeHalf(path));
}

/** The same for the next `copyFile`. */
export function fillDiskDuringNextCopy(): void {
  vi.mocked(copyFile).mockImplementationOnce(async (_source, target) => writeHalf(target));
}

function writeHalf(path: unknown): never {
  writeFileSync(String(path), "half");
  throw systemError("ENOSPC");
}
