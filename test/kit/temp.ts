import { mkdtempSync, realpathSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterTest } from "./cleanup";

/** A new empty folder, removed when the test has ended. */
export function tempDir(): string {
  // On macOS the temporary folder lies behind a link, and the application compares real paths.
  const path = realpathSync(mkdtempSync(join(tmpdir(), "gravomi-test-")));
  afterTest(() => rm(path, { recursive: true, force: true, maxRetries: 5 }));
  return path;
}
