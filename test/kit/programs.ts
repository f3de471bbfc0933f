import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { vi } from "vitest";
import { afterTest } from "./cleanup";
import { tempDir } from "./temp";

/** Makes these shell scripts the only installed programs; gives a function that reads the arguments one got. */
export function installPrograms(scripts: Record<string, string>) {
  const folder = tempDir();
  for (const [name, script] of Object.entries(scripts)) {
    const prelude = `#!/bin/sh\nPATH='${process.env.PATH}'\nprintf '%s\\0' "$@" > "$0.args"`;
    writeFileSync(join(folder, name), `${prelude}\n${script}`, { mode: 0o755 });
  }
  vi.stubEnv("PATH", folder);
  afterTest(() => vi.unstubAllEnvs());
  return (name: string) =>
    readFileSync(join(folder, `${name}.args`), "utf8")
      .split("\0")
      .slice(0, -1);
}
