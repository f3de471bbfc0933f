import { execFile } from "node:child_process";
import { cpSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { built } from "@kit/built";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";

// Elsewhere the error box is a real one, and would wait for a click.
it.runIf(process.platform === "linux")("says why it cannot start when a package does not load", async () => {
  // Outside the project, the build finds none of its native packages.
  const copy = tempDir();
  cpSync(join(await built("main"), "main"), join(copy, "main"), { recursive: true });
  cpSync("node_modules/ws", join(copy, "node_modules", "ws"), { recursive: true });
  const env = { PATH: "", GRAVOMI_USER_DATA: tempDir() };

  const start = promisify(execFile)(process.execPath, [join(copy, "main", "index.js")], { env });

  await expect(start).rejects.toMatchObject({
    code: 1,
    stderr: expect.stringMatching(/^启动失败: .*Cannot find/m),
  });
});
