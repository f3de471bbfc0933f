import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { describe, expect, it, vi } from "vitest";
import { nativeDialogs } from "./dialogs";

/** Makes `name` the only installed program; gives a function that reads the arguments it got. */
function installProgram(name: string, script: string) {
  const folder = tempDir();
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\0' "$@" > "$0.args"\n${script}`, { mode: 0o755 });
  vi.stubEnv("PATH", folder);
  afterTest(() => vi.unstubAllEnvs());
  return () => readFileSync(join(folder, `${name}.args`), "utf8").split("\0");
}

describe.runIf(process.platform === "linux")("the desktop's dialogs", () => {
  const dialogs = nativeDialogs(() => undefined);

  it.each(["zenity", "kdialog"])(
    "hands %s its texts untouched and reads one path from each line",
    async (name) => {
      const argumentsGiven = installProgram(name, `printf '/设计/a b.png\\n/c|d.png\\n'`);
      const [title, defaultPath] = [`"; $(reboot) '`, tempDir()];

      expect(await dialogs.openFiles({ title, defaultPath, multiple: true })).toEqual([
        "/设计/a b.png",
        "/c|d.png",
      ]);
      expect(argumentsGiven()).toContain(`--title=${title}`);
      expect(argumentsGiven().join(" ")).toContain(`${defaultPath}/`);
    },
  );

  it("tells a cancelled dialog from a failed one", async () => {
    installProgram("zenity", "exit 1");
    expect(await dialogs.openFolder({ title: "选择" })).toBeNull();

    installProgram("zenity", "echo broken >&2; exit 255");
    await expect(dialogs.openFolder({ title: "选择" })).rejects.toThrow("broken");
  });
});
