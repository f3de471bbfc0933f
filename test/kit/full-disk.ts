import { writeFileSync } from "node:fs";
import { copyFile, writeFile } from "node:fs/promises";
import { vi } from "vitest";

/** The next `writeFile` stops after a few bytes. Needs `vi.mock("node:fs/promises", { spy: true })`. */
export function fillDiskDuringNextWrite(): void {
  vi.mocked(writeFile).mockImplementationOnce(async (path) => {
    writeFileSync(String(path), "half");
    throw Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });
  });
}

/** The same for the next `copyFile`. */
export function fillDiskDuringNextCopy(): void {
  vi.mocked(copyFile).mockImplementationOnce(async (_source, target) => {
    writeFileSync(String(target), "half");
    throw Object.assign(new Error("ENOSPC: no space left on device, copyfile"), { code: "ENOSPC" });
  });
}
