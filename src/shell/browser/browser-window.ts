import { spawn } from "node:child_process";
import { parse } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { errorMessage } from "@shared/errors";
import type { AppWindow, WindowOptions } from "../desktop-shell";
import type { PageServer } from "../page-server";
import { type PageSession, preparePage } from "../prepare-page";
import { BrowserGoneError, DevTools } from "./devtools";
import { findBrowsers, NO_BROWSER } from "./find-browser.mjs";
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

interface WindowPlace {
  windowId: number;
  bounds: { windowState: string; left: number; top: number; width: number; height: number };
}

interface AttachedPage {
  targetId: string;
  session: PageSession;
}

/** A first start from a hard disk, under the eyes of a virus scanner, takes many seconds. */
const ANSWER_LIMIT_MS = 30_000;
/** The browser that has started itself finds no pipe, and gives the profile back when it ends. */
const RELAUNCH_MS = 2000;
const POLICY = "管理策略禁止了远程调试（RemoteDebuggingAllowed）";
const NEW_TAB_PAGE = /^(chrome|edge):\/\/(newtab|new-tab-page)\b/;

/** One run of the installed browser, with the one application window that it may show. */
export class BrowserWindow implements AppWindow {
  /** The window is gone and so is its browser, whose profile is free again. */
  readonly closed: Promise<void>;
  private destroyed = false;

  /** Takes the first of the installed browsers that works. */
  static async open(options: BrowserWindowOptions): Promise<BrowserWindow> {
    const executables = findBrowsers();
    if (executables.length === 0) throw new Error(NO_BROWSER);

    const failures: string[] = [];
    for (const [index, executable] of executables.entries()) {
      // The browser before it has just written to the usual profile, in a form that only it may understand.
      const profileDir = index === 0 ? options.profileDir : `${options.profileDir}-${parse(executable).name}`;
      try {
        return await BrowserWindow.openPatiently(executable, { ...options, profileDir });
      } catch (error) {
        failures.push(`无法用 ${executable} 打开窗口：${errorMessage(error)}`);
      }
    }
    throw new Error([...failures, "请联系电脑的管理员，或另装 Chrome、Edge 中的一个再试。"].join("\n"));
  }

  /** A browser that has just been updated starts itself anew, and so leaves the DevTools pipe, once. */
  private static openPatiently(executable: string, options: BrowserWindowOptions): Promise<BrowserWindow> {
    return BrowserWindow.openWith(executable, options).catch(async (error) => {
      if (!(error instanceof BrowserGoneError)) throw error;
      await sleep(RELAUNCH_MS);
      return BrowserWindow.openWith(executable, options);
    });
  }

  private static async openWith(executable: string, options: BrowserWindowOptions): Promise<BrowserWindow> {
    const { server, bridgeSource, minSize } = options;
    await prepareProfile(options.profileDir);
    const browser = new DevTools(executable, browserArguments(options));
    const onOtherPage = (url: string) => passOnStrayPage(url, executable, server.access.origin);
    const prepared = attachToOnlyPage(browser, onOtherPage).then(async (page) => {
      await keepOnScreen(browser, page).catch(() => {});
      await preparePage(page.session, server.access, bridgeSource, { minSize });
      return page;
    });
    server.holdStartUntil(prepared);

    try {
      return new BrowserWindow(browser, await unlessSilent(browser, prepared), server);
    } catch (error) {
      await browser.kill();
      throw error;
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
    const { targetId } = this.page;
    const { windowId, bounds } = await this.browser.send<WindowPlace>("Browser.getWindowForTarget", {
      targetId,
    });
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

/**
 * A laptop's screen at 150 % is smaller than the window that is asked for, which also opens where a smaller one
 * was left.
 */
async function keepOnScreen(browser: DevTools, { targetId, session }: AttachedPage): Promise<void> {
  const expression = "[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]";
  const { result } = await session.send<{ result: { value: [number, number, number, number] } }>(
    "Runtime.evaluate",
    { expression, returnByValue: true },
  );
  const [left, top, width, height] = result.value;
  const { windowId, bounds } = await browser.send<WindowPlace>("Browser.getWindowForTarget", { targetId });
  const size = { width: Math.min(width, bounds.width), height: Math.min(height, bounds.height) };
  const place = {
    left: Math.max(left, Math.min(bounds.left, left + width - size.width)),
    top: Math.max(top, Math.min(bounds.top, top + height - size.height)),
  };
  await browser.send("Browser.setWindowBounds", { windowId, bounds: { ...place, ...size } });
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
    // Edge would sign a new profile in with the Windows account, and say so in a pop-up over the window.
    "--disable-features=msImplicitSignin",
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
    browser.exited.then(() => reject(new BrowserGoneError()));
    browser
      .send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: true })
      .catch(reject);
  });
}

/** A browser that ignores the pipe shows a white window for ever. */
function unlessSilent<T>(browser: DevTools, answer: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`浏览器没有响应，可能是${POLICY}`)), ANSWER_LIMIT_MS);
    browser.refused.then(() => reject(new Error(`浏览器的${POLICY}`)));
    answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/**
 * macOS hands a link that is opened in any program, this one included, to whichever run of the default
 * browser it finds first, and that may be ours. So it does a click on the browser's Dock icon, which asks
 * for a new tab. Started without our profile, the browser is the user's own.
 */
function passOnStrayPage(url: string, executable: string, ownOrigin: string): void {
  if (process.platform !== "darwin") return;
  const isLink = /^https?:\/\//.test(url) && !url.startsWith(`${ownOrigin}/`);
  if (!isLink && !NEW_TAB_PAGE.test(url)) return;
  spawn(executable, isLink ? [url] : [], { stdio: "ignore", detached: true }).unref();
}
