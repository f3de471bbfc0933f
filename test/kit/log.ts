import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { shell } from "@shell/index";

export interface LogEntry {
  source: string;
  level: string;
  /** The entry's first line. */
  message: string;
  /** The lines after it; empty when there are none. */
  stack: string;
}

/** The text of the test's error log. An app test passes `app.userData`. */
export function logText(userDataDir = shell.info.userDataDir): string {
  const path = join(userDataDir, "logs", "error.log");
  return existsSync(path) ? readFileSync(path, "utf8") : "";
}

export function logEntries(userDataDir?: string): LogEntry[] {
  const entries = logText(userDataDir).matchAll(
    /^=== [\d :-]+ \[(\w+)\] \[(\w+)\] ===\n(.*)\n([\s\S]*?)(?=\n=== \d|(?![\s\S]))/gm,
  );
  return Array.from(entries, ([, source, level, message, stack]) => ({
    source: source!,
    level: level!,
    message: message!,
    stack: stack!.trimEnd(),
  }));
}

export function loggedMessages(level: "ERROR" | "WARN", userDataDir?: string): string[] {
  return logEntries(userDataDir)
    .filter((entry) => entry.level === level)
    .map(({ message }) => message);
}
