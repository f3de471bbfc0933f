import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { BridgeRouter } from "../bridge-router";
import type { WindowOptions, Windows } from "../desktop-shell";
import { PageServer } from "../page-server";
import { builtPages, developmentPages } from "../page-source";
import { BrowserWindow } from "./browser-window";

interface Surroundings {
  router: BridgeRouter;
  buildDir: string;
  userDataDir: string;
  onLastClosed(): void;
}

/** A browser profile serves one browser at a time, so there is at most one window. */
export class BrowserWindows implements Windows {
  private server?: PageServer;
  private window?: BrowserWindow;
  private opening?: Promise<BrowserWindow>;

  constructor(private readonly surroundings: Surroundings) {}

  open(options: WindowOptions): Promise<BrowserWindow> {
    this.opening ??= this.openAfterLast(options).finally(() => {
      this.opening = undefined;
    });
    return this.opening;
  }

  all(): BrowserWindow[] {
    return this.window && !this.window.isDestroyed() ? [this.window] : [];
  }

  async closeAll(): Promise<void> {
    await this.window?.close();
  }

  private async openAfterLast(options: WindowOptions): Promise<BrowserWindow> {
    const { buildDir, userDataDir, onLastClosed } = this.surroundings;
    await this.window?.closed;
    this.server ??= await this.startServer();
    this.window = await BrowserWindow.open({
      ...options,
      server: this.server,
      bridgeSource: await readFile(join(buildDir, "bridge.js"), "utf8"),
      profileDir: join(userDataDir, "browser-profile"),
    });
    void this.window.closed.then(onLastClosed);
    return this.window;
  }

  /** The pages' local storage belongs to their origin, so the port of the last start is taken again. */
  private async startServer(): Promise<PageServer> {
    const { router, buildDir, userDataDir } = this.surroundings;
    const developmentServer = process.env.GRAVOMI_DEV_SERVER;
    const pages = developmentServer
      ? developmentPages(developmentServer)
      : builtPages(join(buildDir, "pages"));

    const portFile = join(userDataDir, "window-port");
    const usualPort = Number(await readFile(portFile, "utf8").catch(() => "")) || 0;
    const server = await PageServer.start(router, pages, usualPort);
    // A port that is busy only today stays the usual one. Without the file, only view preferences are lost.
    if (!usualPort) await writeFile(portFile, String(server.port)).catch(() => {});
    return server;
  }
}
