// Plain JavaScript, because the set-up script needs it before anything is installed or built.

import { existsSync, realpathSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

export const NO_BROWSER = "未找到浏览器：请先安装 Google Chrome、Microsoft Edge 或 Chromium。";

export function findBrowser() {
  return findBrowsers().at(0);
}

/** The paths of the installed Chrome, Edge and Chromium, in order of preference; GRAVOMI_BROWSER names another one. */
export function findBrowsers() {
  if (process.env.GRAVOMI_BROWSER) return [process.env.GRAVOMI_BROWSER];
  const paths = usualPlaces().filter((path) => existsSync(path));
  return paths.filter((path) => path === paths.find((other) => realpathSync(other) === realpathSync(path)));
}

function usualPlaces() {
  const { env, platform } = process;
  if (platform === "darwin") {
    return combine(
      ["/Applications", join(homedir(), "Applications")],
      ["Google Chrome", "Microsoft Edge", "Chromium"].map((name) => `${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (platform === "win32") {
    return combine(
      [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA],
      [
        "Google/Chrome/Application/chrome.exe",
        "Microsoft/Edge/Application/msedge.exe",
        "Chromium/Application/chrome.exe",
      ],
    );
  }
  return combine((env.PATH ?? "").split(delimiter), [
    "google-chrome",
    "google-chrome-stable",
    "microsoft-edge",
    "chromium",
    "chromium-browser",
  ]);
}

/**
 * @param {(string | undefined)[]} folders
 * @param {string[]} programs in order of preference
 */
function combine(folders, programs) {
  return programs.flatMap((program) => folders.flatMap((folder) => (folder ? [join(folder, program)] : [])));
}
