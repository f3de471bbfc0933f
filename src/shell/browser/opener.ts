import { spawn } from "node:child_process";
import { once } from "node:events";
import { dirname, win32 } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { SystemOpener } from "../desktop-shell";
import { runCommand } from "./command";

const MAC: SystemOpener = {
  openLink: (url) => start("open", ["-u", url]),
  openFolder: (path) => start("open", ["--", path]),
  revealFile: (path) => start("open", ["-R", "--", path]),
};

const WINDOWS: SystemOpener = {
  openLink: async (url) => startExplorer("", new URL(url).href.replaceAll('"', "%22")),
  openFolder: (path) => startExplorer("", win32.normalize(path)),
  revealFile: (path) => startExplorer("/select,", win32.normalize(path)),
};

const LINUX: SystemOpener = {
  openLink: xdgOpen,
  openFolder: xdgOpen,
  revealFile: (path) => xdgOpen(dirname(path)),
};

/** `xdg-open` may last as long as the program that it started; a refusal comes at once. */
const REFUSAL_MS = 3000;

export function systemOpener(platform = process.platform): SystemOpener {
  return platform === "darwin" ? MAC : platform === "win32" ? WINDOWS : LINUX;
}

async function start(program: string, args: string[]): Promise<void> {
  const outcome = await Promise.race([
    runCommand({ program, args }),
    sleep(REFUSAL_MS, null, { ref: false }),
  ]);
  if (outcome && outcome.code !== 0) {
    throw new Error(outcome.errorOutput.trim() || `${program} 退出码 ${outcome.code}`);
  }
}

/** Its own words are a list of every program that it has tried. */
async function xdgOpen(target: string): Promise<void> {
  try {
    await start("xdg-open", [target]);
  } catch (cause) {
    throw new Error(`系统里没有能打开它的程序，请手动打开 ${target}`, { cause });
  }
}

/**
 * Explorer reads its command line by rules of its own: it splits at "," and "=" outside quotes, and knows no
 * escape for a quote, which no Windows path contains. Its exit code says nothing: it is 1 after a success too.
 */
async function startExplorer(option: string, target: string): Promise<void> {
  if (target.includes('"')) throw new Error(`路径无效：${target}`);
  const explorer = spawn("explorer.exe", [`${option}"${target}"`], {
    windowsVerbatimArguments: true,
    stdio: "ignore",
    detached: true,
  });
  explorer.unref();
  await once(explorer, "spawn");
}
