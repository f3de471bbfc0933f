import { appendFileSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { shell } from "@shell/index";

export const MAX_LOG_BYTES = 1024 * 1024;
export const KEEP_TAIL_BYTES = 512 * 1024;

/** Written synchronously, so that entries keep their order and the last one survives a crash. */
class LogFile {
  /** Spares a size query per entry: a batch may log a warning for each of its files. */
  private estimatedBytes: number | undefined;

  constructor(readonly path: string) {}

  append(entry: string): void {
    mkdirSync(dirname(this.path), { recursive: true });
    const entryBytes = Buffer.byteLength(entry);
    this.estimatedBytes ??= statSync(this.path, { throwIfNoEntry: false })?.size ?? 0;
    if (this.estimatedBytes + entryBytes > MAX_LOG_BYTES) this.keepOnly(KEEP_TAIL_BYTES);
    appendFileSync(this.path, entry);
    this.estimatedBytes += entryBytes;
  }

  /** Null when there is no file. */
  read(): Buffer | null {
    return existsSync(this.path) ? readFileSync(this.path) : null;
  }

  keepOnly(tailBytes: number): void {
    // The user may have deleted the file while the application runs.
    const content = this.read() ?? Buffer.alloc(0);
    const tail = content.subarray(Math.max(0, content.length - tailBytes));
    writeFileSync(this.path, tail);
    this.estimatedBytes = tail.length;
  }
}

let current: LogFile | undefined;

export function logFile(): LogFile {
  const path = join(shell.info.userDataDir, "logs", "error.log");
  if (current?.path !== path) current = new LogFile(path);
  return current;
}
