/** The application's log would bury the figures, so it is printed only when a bench fails. */

import { writeSync } from "node:fs";
import { format } from "node:util";

const LAST_LINES = 200;
const lines: string[] = [];

for (const level of ["log", "warn", "error"] as const) {
  console[level] = (...values) => void lines.push(format(...values));
}

process.on("exit", (code) => {
  if (code !== 0) writeSync(process.stderr.fd, `${lines.slice(-LAST_LINES).join("\n")}\n`);
});
