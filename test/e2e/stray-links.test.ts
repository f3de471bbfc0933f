import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { BridgeRouter } from "@shell/bridge-router";
import { BrowserWindow } from "@shell/browser/browser-window";
import { findBrowser } from "@shell/browser/find-browser.mjs";
import { PageServer } from "@shell/page-server";
import { expect, it, vi } from "vitest";

/** A browser that notes the links it is started for, and is the real one otherwise. */
function useNotingBrowser() {
  const folder = tempDir();
  const [executable, notes] = [join(folder, "browser"), join(folder, "links")];
  const script = `#!/bin/sh\ncase "$1" in http*) echo "$@" >> '${notes}' ;; *) exec '${findBrowser()}' "$@" ;; esac`;
  writeFileSync(executable, script, { mode: 0o755 });
  writeFileSync(notes, "");
  vi.stubEnv("GRAVOMI_BROWSER", executable);
  vi.stubEnv("GRAVOMI_BROWSER_ARGS", "--headless=new");
  return () => readFileSync(notes, "utf8");
}

it.skipIf(process.platform === "win32")(
  "passes on a link that macOS gave to the window's browser",
  async () => {
    const notedLinks = useNotingBrowser();
    const server = await PageServer.start(new BridgeRouter(), async () => new Response("the page"));
    afterTest(() => server.close());
    const size = { width: 400, height: 300 };
    const window = await BrowserWindow.open({
      server,
      size,
      minSize: size,
      bridgeSource: "",
      profileDir: tempDir(),
    });
    afterTest(() => window.close());
    const platform = vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
    afterTest(() => platform.mockRestore());

    for (const url of ["about:blank", server.startUrl, "https://example.com/manual?a=1&b=2"]) {
      await window.session.send("Target.createTarget", { url });
    }

    await expect.poll(notedLinks, { timeout: 30_000 }).toBe("https://example.com/manual?a=1&b=2\n");
  },
);
