import { openBareWindow } from "@kit/bare-window";
import { afterTest } from "@kit/cleanup";
import { installPrograms } from "@kit/programs";
import { findBrowser } from "@shell/browser/find-browser.mjs";
import { describe, expect, it, vi } from "vitest";

const SILENT = "exec sleep 600";
const UNDER_POLICY = `echo 'DevTools remote debugging is disallowed by the system admin.' >&2; ${SILENT}`;

describe.runIf(process.platform === "linux")("a browser that ignores the DevTools pipe", () => {
  it("gives way to the next one", async () => {
    installPrograms({ "google-chrome": UNDER_POLICY, "microsoft-edge": `exec '${findBrowser()}' "$@"` });
    vi.stubEnv("GRAVOMI_BROWSER", "");

    const { window } = await openBareWindow();

    expect(await window.session.send("Runtime.evaluate", { expression: "1 + 1" })).toMatchObject({
      result: { value: 2 },
    });
  });

  it("is named with the cause when no other is left, even if it says nothing", async () => {
    installPrograms({ chromium: SILENT });
    vi.stubEnv("GRAVOMI_BROWSER", "");
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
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
