/** Installs what is missing. It runs on a fresh clone, so it may use Node's own modules only. */

import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { findBrowser, NO_BROWSER } from "../../src/shell/browser/find-browser.mjs";
import { exitOnFailure, fromRoot, run, runNpm } from "./project.mjs";

export async function setUp({ browser = true } = {}) {
  await installPackages(".");
  if (browser && !findBrowser()) await installBrowser();
}

/**
 * Does `work` unless the stamp file says that it was last done for the same `inputs`.
 * @param {string} stampFile
 * @param {string} inputs
 * @param {() => Promise<unknown>} work
 */
export async function whenChanged(stampFile, inputs, work) {
  const stamp = createHash("sha256").update(inputs).digest("hex");
  if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === stamp) return;
  rmSync(stampFile, { force: true });
  await work();
  writeFileSync(stampFile, stamp);
}

/** @param {string} folder The application's own, or the web site's. */
export async function installPackages(folder) {
  const inputs = `${process.platform} ${process.arch} ${readFileSync(fromRoot(folder, "package-lock.json"))}`;
  await whenChanged(fromRoot(folder, "node_modules", ".installed"), inputs, async () => {
    console.log("Installing packages; the first time this takes a minute or so…");
    // Warnings are off: npm judges the packages by the Node that runs it, not by the one that will run them.
    exitOnFailure(await runNpm(folder, ["ci", "--include=dev", "--include=optional", "--loglevel=error"]));
  });
}

async function installBrowser() {
  if (!existsSync("/etc/debian_version") || process.getuid?.() !== 0) {
    console.error(NO_BROWSER);
    process.exit(1);
  }
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  exitOnFailure(await run("apt-get", ["update"], { env }));
  // Without a Chinese font the window shows boxes in place of its text.
  exitOnFailure(await run("apt-get", ["install", "--yes", "chromium", "fonts-noto-cjk"], { env }));
}
