import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium } from "playwright-core";
import { afterTest } from "./cleanup";
import { tempDir } from "./temp";

const PATIENCE_MS = 30_000;

type CommandLine = [program: string, ...args: string[]];

/** Starts the application as users do, without the test shell. Only its browser is headless. */
export function startRealProcess([program, ...args]: CommandLine, userData: string) {
  const env = {
    ...process.env,
    TMPDIR: tempDir(),
    GRAVOMI_USER_DATA: userData,
    GRAVOMI_BROWSER_ARGS: "--headless=new --remote-debugging-port=0",
  };
  const child = spawn(program, args, { env, stdio: "ignore" });
  const exited = once(child, "exit").then(([code]) => code);
  afterTest(() => child.kill() && exited);
  return { child, exited };
}

/** Completes when the application's own window shows its first screen. */
export async function startRealWindow(command: CommandLine, userData: string) {
  const portFile = join(userData, "browser-profile", "DevToolsActivePort");
  rmSync(portFile, { force: true });
  const started = startRealProcess(command, userData);
  const browser = await eventually(() =>
    chromium.connectOverCDP(`http://127.0.0.1:${readFileSync(portFile, "utf8").split("\n")[0]}`),
  );
  const page = await eventually(() => browser.contexts()[0]?.pages()[0]);
  await page.waitForFunction(() => window.api && document.querySelector("#root > *"));
  return { ...started, userData, browser, page };
}

/** Tries until there is an answer. The test runner has the like, but benches run without it. */
async function eventually<T>(attempt: () => T | undefined | Promise<T>): Promise<T> {
  const deadline = Date.now() + PATIENCE_MS;
  let cause: unknown;
  while (Date.now() < deadline) {
    try {
      const answer = await attempt();
      if (answer) return answer;
    } catch (error) {
      cause = error;
    }
    await sleep(50);
  }
  throw new Error("The application's window did not open", { cause });
}
