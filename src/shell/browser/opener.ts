import { dirname, normalize } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { SystemOpener } from "../desktop-shell";
import { type Command, powerShell, runCommand } from "./command";

type OpenerCommands = Record<keyof SystemOpener, (target: string) => Command>;

const MAC: OpenerCommands = {
  openLink: (url) => ({ program: "open", args: ["-u", url] }),
  openFolder: (path) => ({ program: "open", args: ["--", path] }),
  revealFile: (path) => ({ program: "open", args: ["-R", "--", path] }),
};

// Explorer splits its arguments at commas unless the path is quoted, and no Windows path contains a quote.
const WINDOWS: OpenerCommands = {
  openLink: (url) =>
    powerShell("[void][Diagnostics.Process]::Start($env:GRAVOMI_TARGET)", { GRAVOMI_TARGET: url }),
  openFolder: (path) => explorer("", path),
  revealFile: (path) => explorer("/select,", path),
};

const LINUX: OpenerCommands = {
  openLink: (url) => ({ program: "xdg-open", args: [url] }),
  openFolder: (path) => ({ program: "xdg-open", args: [path] }),
  revealFile: (path) => ({ program: "xdg-open", args: [dirname(path)] }),
};

/** `xdg-open` may last as long as the program that it started; a refusal comes at once. */
const REFUSAL_MS = 3000;

export function systemOpener(platform = process.platform): SystemOpener {
  const commands = platform === "darwin" ? MAC : platform === "win32" ? WINDOWS : LINUX;
  return {
    openLink: (url) => start(commands.openLink(url)),
    openFolder: (path) => start(commands.openFolder(path)),
    revealFile: (path) => start(commands.revealFile(path)),
  };
}

function explorer(option: string, path: string): Command {
  return powerShell(`Start-Process explorer.exe ('${option}"' + $env:GRAVOMI_TARGET + '"')`, {
    GRAVOMI_TARGET: normalize(path),
  });
}

async function start(command: Command): Promise<void> {
  const outcome = await Promise.race([runCommand(command), sleep(REFUSAL_MS, null, { ref: false })]);
  if (outcome && outcome.code !== 0) {
    throw new Error(outcome.errorOutput.trim() || `${command.program} 退出码 ${outcome.code}`);
  }
}
