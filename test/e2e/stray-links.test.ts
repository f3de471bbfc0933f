/*
 * Checks which addresses a window opened by the app's browser hands on to the user's browser, with
 * a shell script in that browser's place. Targets are created over the window's debugging session,
 * and the script's notes show what got through.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { openBareWindow } from "@kit/bare-window";
import { afterTest } from "@kit/cleanup";
import { tempDir } from "@kit/temp";
import { findBrowser } from "@shell/browser/find-browser.mjs";
import { expect, it, vi } from "vitest";

/** A browser that notes the links it is started for, and is the real one otherwise. */
function useNotingBrowser() {
  const folder = tempDir();
  const [executable, notes] = [join(folder, "browser"), join(folder, "links")];
  // A web link or an empty first argument is noted in brackets; any other start is passed to the
  // real browser with its arguments unchanged.
  const script = `#!/bin/sh\ncase "$1" in http* | "") echo "[$*]" >> '${notes}' ;; *) exec '${findBrowser()}' "$@" ;; esac`;
  writeFileSync(executable, script, { mode: 0o755 });
  writeFileSync(notes, "");
  vi.stubEnv("GRAVOMI_BROWSER", executable);
  return () => readFileSync(notes, "utf8");
}

it.skipIf(process.platform === "win32")(
  "passes on a link or a click in the Dock that macOS gave to the window's browser",
  async () => {
    const notedLinks = useNotingBrowser();
    const { window, server } = await openBareWindow();
    const platform = vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
    afterTest(() => platform.mockRestore());

    for (const url of ["about:blank", server.startUrl, "https://example.com/manual?a=1&b=2"]) {
      await window.session.send("Target.createTarget", { url });
    }

    // Three targets were opened but one is noted: the blank page and the app's own address stay
    // out.
    await expect.poll(notedLinks, { timeout: 30_000 }).toBe("[https://example.com/manual?a=1&b=2]\n");

    // A new tab starts the browser without a link, which leaves an empty pair of brackets.
    await window.session.send("Target.createTarget", { url: "chrome://newtab/" });
    await expect.poll(notedLinks, { timeout: 30_000 }).toBe("[https://example.com/manual?a=1&b=2]\n[]\n");
  },
);
