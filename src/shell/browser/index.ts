/*
 * Puts together the shell that runs in an installed browser: one bridge router, one process
 * lifecycle and one set of windows, joined by callbacks. The closing of the last window goes to
 * the lifecycle, and the lifecycle's exit closes the windows before it ends the process. Folders
 * are worked out from the build folder, the environment and the platform.
 */
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { productName, version } from "../../../package.json";
import { BridgeRouter } from "../bridge-router";
import type { AppInfo, DesktopShell } from "../desktop-shell";
import { endProcess, ProcessLifecycle } from "../lifecycle";
import { tempDirOf } from "../private-folders";
import { KeyedSecretStore } from "../secret-store";
import { BrowserWindows } from "./browser-windows";
import { nativeDialogs } from "./dialogs";
import { systemKeyPlace } from "./key-place";
import { systemOpener } from "./opener";

/** The desktop as users get it: the installed browser is the window, the system's own programs do the rest. */
export function createBrowserShell(buildDir: string): DesktopShell {
  const info = appInfo(buildDir);
  const { userDataDir } = info;
  const bridge = new BridgeRouter();
  // The callback reads `windows`, which is declared further down, so no exit may run before that
  // line has.
  const lifecycle = new ProcessLifecycle(userDataDir, (code) => {
    // With `finally` the process ends even when closing the windows fails.
    void windows.closeAll().finally(() => endProcess(code));
  });
  const windows = new BrowserWindows({
    router: bridge,
    buildDir,
    userDataDir,
    onLastClosed: () => lifecycle.lastWindowClosed(),
  });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => lifecycle.requestQuit());

  return {
    info,
    lifecycle,
    windows,
    bridge,
    dialogs: nativeDialogs(() => windows.all()[0]?.session),
    system: systemOpener(),
    secrets: new KeyedSecretStore(() => systemKeyPlace(info)),
  };
}

function appInfo(buildDir: string): AppInfo {
  // A build in /opt/app/out gives /opt/app, and a `src` folder in there means that it runs from
  // its sources.
  const installDir = resolve(buildDir, "..");
  // `||` rather than `??`, so that an empty variable counts as unset.
  const userDataDir = resolve(process.env.GRAVOMI_USER_DATA || join(applicationDataDir(), productName));
  return {
    name: productName,
    version,
    platform: process.platform,
    arch: process.arch,
    isPackaged: !existsSync(join(installDir, "src")),
    userDataDir,
    get tempDir() {
      return tempDirOf(userDataDir);
    },
    resourcesDir: join(installDir, "resources"),
  };
}

function applicationDataDir(): string {
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support");
  if (process.platform === "win32") return process.env.APPDATA || join(homedir(), "AppData", "Roaming");
  return process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
}
