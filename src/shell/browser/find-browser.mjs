// Plain JavaScript, because the set-up script needs it before anything is installed or built.

import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

export const NO_BROWSER = "未找到浏览器：请先安装 Google Chrome、Microsoft Edge 或 Chromium。";

/** The path of an installed Chrome, Edge or Chromium; GRAVOMI_BROWSER names another one. */
export function findBrowser() {
  return process.env.GRAVOMI_BROWSER || usualPlaces().find((path) => existsSync(path));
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
