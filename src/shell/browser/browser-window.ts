import { spawn } from "node:child_process";
import type { AppWindow, WindowOptions } from "../desktop-shell";
import type { PageServer } from "../page-server";
import { type PageSession, preparePage } from "../prepare-page";
import { DevTools } from "./devtools";
import { findBrowser, NO_BROWSER } from "./find-browser.mjs";
import { prepareProfile } from "./profile";

export interface BrowserWindowOptions extends WindowOptions {
  server: PageServer;
  bridgeSource: string;
  profileDir: string;
}

interface Target {
  targetId: string;
  type: string;
  url: string;
}

interface AttachedPage {
  targetId: string;
  session: PageSession;
}

/** One run of the installed browser, with the one application window that it may show. */
export class BrowserWindow implements AppWindow {
  /** The window is gone and so is its browser, whose profile is free again. */
  readonly closed: Promise<void>;
  private destroyed = false;

  static async open(options: BrowserWindowOptions): Promise<BrowserWindow> {
    const { server, bridgeSource, minSize } = options;
    const executable = findBrowser();
    if (!executable) throw new Error(NO_BROWSER);

    await prepareProfile(options.profileDir);
    const browser = new DevTools(executable, browserArguments(options));
    const onOtherPage = (url: string) => passOnStrayLink(url, executable, server.access.origin);
    const prepared = attachToOnlyPage(browser, onOtherPage).then(async (page) => {
      await preparePage(page.session, server.access, bridgeSource, { minSize });
      return page;
    });
    server.holdStartUntil(prepared);

    try {
      return new BrowserWindow(browser, await prepared, server);
    } catch (cause) {
      await browser.close();
      throw new Error(`无法用 ${executable} 打开窗口`, { cause });
    }
  }

  private constructor(
    private readonly browser: DevTools,
    private readonly page: AttachedPage,
    private readonly server: PageServer,
  ) {
    this.closed = browser.exited.then(() => {
      this.destroyed = true;
    });
    // On macOS the browser outlives its last window.
    browser.on<Pick<Target, "targetId">>("Target.detachedFromTarget", ({ targetId }) => {
      if (targetId === page.targetId) void this.close();
    });
  }

  get session(): PageSession {
    return this.page.session;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  async focus(): Promise<void> {
    const { windowId, bounds } = await this.browser.send<{
      windowId: number;
      bounds: { windowState: string };
    }>("Browser.getWindowForTarget", { targetId: this.page.targetId });
    if (bounds.windowState === "minimized") {
      await this.browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
    }
    await this.session.send("Page.bringToFront");
  }

  send(channel: string, payload: unknown): void {
    this.server.send({ kind: "event", channel, payload });
  }

  showClosing(notice: string): void {
    this.server.send({ kind: "closing", notice });
  }

  close(): Promise<void> {
    this.destroyed = true;
    return this.browser.close();
  }
}

function browserArguments({ server, profileDir, size }: BrowserWindowOptions): string[] {
  return [
    `--app=${server.startUrl}`,
    `--window-size=${size.width},${size.height}`,
    `--user-data-dir=${profileDir}`,
    "--no-first-run",
    "--no-default-browser-check",
    "--hide-crash-restore-bubble",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-extensions",
    "--disable-sync",
    "--password-store=basic",
    "--use-mock-keychain",
    // On Windows the browser may start itself anew, and so lose the DevTools pipe: to give up an
    // administrator's rights, and Edge to leave a compatibility mode.
    "--do-not-de-elevate",
    "--edge-skip-compat-layer-relaunch",
    // A proxy that leads nowhere: the window reaches loopback alone.
    "--proxy-server=http://127.0.0.1:9",
    // The browser's sandbox refuses to run as root.
    ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
    ...(process.env.GRAVOMI_BROWSER_ARGS?.split(" ") ?? []),
  ];
}

/** The first page is the application's; one that appears later in spite of the bridge's lock is closed. */
function attachToOnlyPage(browser: DevTools, onOtherPage: (url: string) => void): Promise<AttachedPage> {
  return new Promise((resolve, reject) => {
    let hasPage = false;
    browser.on<{ sessionId: string; targetInfo: Target }>(
      "Target.attachedToTarget",
      ({ sessionId, targetInfo }) => {
        const { targetId, type, url } = targetInfo;
        if (type !== "page" || url.startsWith("devtools:")) return;
        if (hasPage) {
          browser.send("Target.closeTarget", { targetId }).catch(() => {});
          onOtherPage(url);
        } else {
          resolve({ targetId, session: browser.session(sessionId) });
        }
        hasPage = true;
      },
    );
    browser.exited.then(() => reject(new Error("浏览器已退出")));
    browser
      .send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
      .catch(reject);
  });
}

/**
 * macOS hands a link that is opened in any program, this one included, to whichever run of the default
 * browser it finds first, and that may be ours. Started without our profile, the browser is the user's own.
 */
function passOnStrayLink(url: string, executable: string, ownOrigin: string): void {
  if (process.platform !== "darwin" || !/^https?:\/\//.test(url) || url.startsWith(`${ownOrigin}/`)) return;
  spawn(executable, [url], { stdio: "ignore", detached: true }).unref();
}
