import { writeFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { vi } from "vitest";

/** The next `writeFile` stops after a few bytes. Needs `vi.mock("node:fs/promises", { spy: true })`. */
export function fillDiskDuringNextWrite(): void {
  vi.mocked(writeFile).mockImplementationOnce(async (path) => {
    writeFileSync(String(path), "half");
    throw Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" });
  });
}
