/*
 * Opens real browser windows and reads their answers over DevTools, to check where a window lands
 * on a small screen and which installed program ends up serving it. The Linux tests put shell
 * scripts in the place of browsers: some hand over to the browser that findBrowser returns, others
 * exit or stay silent. An answer to 1 + 1 shows that a working browser was reached.
 */
import { join } from "node:path";
import { openBareWindow } from "@kit/bare-window";
import { afterTest } from "@kit/cleanup";
import { installPrograms } from "@kit/programs";
import { tempDir } from "@kit/temp";
import type { BrowserWindow } from "@shell/browser/browser-window";
import { findBrowser } from "@shell/browser/find-browser.mjs";
import { describe, expect, it, vi } from "vitest";

async function evaluate(window: BrowserWindow, expression: string): Promise<unknown> {
  const { result } = await window.session.send<{ result: { value: unknown } }>("Runtime.evaluate", {
    expression,
  });
  return result.value;
}

const SILENT = "exec sleep 600";
const UNDER_POLICY = `echo 'DevTools remote debugging is disallowed by the system admin.' >&2; ${SILENT}`;

// In the second case 500 + 1000 passes the screen's 1280, so x becomes 280, and 300 + 600 passes
// 720, so y becomes 120. In the first, the height of 800 is cut to 720.
it.each([
  ["one that is too tall", { width: 1280, height: 800 }, "0 0 1280 720"],
  ["one that was left low on the right", { width: 1000, height: 600 }, "280 120 1000 600"],
])("opens inside a laptop's screen %s", async (_, size, place) => {
  const { window } = await openBareWindow(size, "--screen-info={1280x720}", "--window-position=500,300");
  expect(await evaluate(window, "[screenX, screenY, outerWidth, outerHeight].join(' ')")).toBe(place);
});

describe.runIf(process.platform === "linux")("a browser that has just been updated", () => {
  it("is started again, since it leaves its first start", async () => {
    const updated = join(tempDir(), "updated");
    // The first start finds no marker file, creates it and exits; the second finds it and turns
    // into the real browser.
    installPrograms({ chromium: `[ -e '${updated}' ] && exec '${findBrowser()}' "$@"; touch '${updated}'` });
    vi.stubEnv("GRAVOMI_BROWSER", "");

    expect(await evaluate((await openBareWindow()).window, "1 + 1")).toBe(2);
  });
});

describe.runIf(process.platform === "linux")("a browser that ignores the DevTools pipe", () => {
  it("gives way to the next one", async () => {
    installPrograms({ "google-chrome": UNDER_POLICY, "microsoft-edge": `exec '${findBrowser()}' "$@"` });
    vi.stubEnv("GRAVOMI_BROWSER", "");

    const { window } = await openBareWindow();

    expect(await evaluate(window, "1 + 1")).toBe(2);
  });

  it("is named with the cause when no other is left, even if it says nothing", async () => {
    installPrograms({ chromium: SILENT });
    vi.stubEnv("GRAVOMI_BROWSER", "");
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    // Only the timeouts are faked, so this interval runs in real time and skips ten seconds of
    // waiting every 20 ms.
    const fastClock = setInterval(() => vi.advanceTimersByTime(10_000), 20);
    afterTest(() => {
      clearInterval(fastClock);
      vi.useRealTimers();
    });

    await expect(openBareWindow()).rejects.toThrow(
      /chromium 打开窗口：浏览器没有响应.*RemoteDebuggingAllowed/,
    );
  });
});
