import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { onTestFinished, vi } from "vitest";
import { systemError } from "./tree";

/**
 * Until the test ends, a file whose path begins with one of these cannot be moved, as on Windows while another
 * program has it open. Only the one function is replaced: with all of "node:fs" mocked, streams never end.
 */
export function lockFile(...paths: string[]): void {
  const { renameSync } = fs;
  const spy = vi.spyOn(fs, "renameSync").mockImplementation((from, to) => {
    if (paths.some((path) => String(from).startsWith(path))) throw systemError("EBUSY");
    renameSync(from, to);
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    spy.mockRestore();
    syncBuiltinESMExports();
  });
}
