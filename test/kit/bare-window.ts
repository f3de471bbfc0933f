/*
 * Opens a browser window on a page server that answers with a fixed text, and hands both to the
 * test.
 */
import { join } from "node:path";
import { BridgeRouter } from "@shell/bridge-router";
import { BrowserWindow } from "@shell/browser/browser-window";
import { PageServer } from "@shell/page-server";
import { vi } from "vitest";
import { afterTest } from "./cleanup";
import { tempDir } from "./temp";

/** The shell's window in a headless browser, without the application behind it. */
export async function openBareWindow(size = { width: 400, height: 300 }, ...browserArgs: string[]) {
  // Set before the window is opened, so that the browser starts with these arguments.
  vi.stubEnv("GRAVOMI_BROWSER_ARGS", ["--headless=new", ...browserArgs].join(" "));
  const server = await PageServer.start(new BridgeRouter(), async () => new Response("the page"));
  afterTest(() => server.close());
  const profileDir = join(tempDir(), "profile");
  const window = await BrowserWindow.open({ server, size, minSize: size, bridgeSource: "", profileDir });
  // Registered after the server's cleanup and so run before it: the window closes first.
  afterTest(() => window.close());
  return { window, server };
}
