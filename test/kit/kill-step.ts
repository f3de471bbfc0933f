import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { tempDir } from "./temp";

const PRELOAD = fileURLToPath(new URL("kill-step-preload.cjs", import.meta.url));

/**
 * Kills a partner at the given one, counted from 1, of the steps that write its backup, its marker or its
 * whole library: `startApp({ env: kill.env })`.
 */
export function killAtStep(step: number) {
  const reportFile = join(tempDir(), "killed-at");
  return {
    env: {
      NODE_OPTIONS: `--require ${JSON.stringify(PRELOAD)}`,
      KILL_AT_STEP: JSON.stringify({ step, reportFile }),
    },
    /** The step's name; null when there were not that many. */
    killedAt: () => (existsSync(reportFile) ? readFileSync(reportFile, "utf8") : null),
  };
}
