// Starts the application for working on it: pages are replaced while they run, and a change to the main
// process or the bridge starts it again.

import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { fromRoot, mainProcessEnv } from "./lib/project.mjs";
import { runtimePath } from "./lib/runtime.mjs";
import { setUp } from "./lib/setup.mjs";

await setUp();
/**
 * Loaded only now because `setUp` installs the packages: a static import of vite would be resolved
 * before any of this script runs, and fail on a fresh clone.
 */
const { createServer } = await import("vite");
const { buildBridge, buildMain } = await import("./lib/build.mjs");

const buildDir = fromRoot("dist", "development");
const pages = await createServer({ configFile: fromRoot("vite.config.js"), server: { host: "127.0.0.1" } });
await pages.listen();
pages.watcher.add(fromRoot("src"));

/** @type {import("node:child_process").ChildProcess | undefined} */
let application;
let restarts = restart();
let isRestartQueued = false;

pages.watcher.on("change", (path) => {
  if (isRestartQueued || path.startsWith(fromRoot("src", "renderer")) || /\.test\.\w+$/.test(path)) return;
  isRestartQueued = true;
  // Restarts run one after another on this chain. The flag drops before the build begins, so many
  // saves during one restart add a single further one, and a save during that one queues another.
  restarts = restarts.then(() => {
    isRestartQueued = false;
    return restart();
  });
});

process.on("exit", () => application?.kill("SIGTERM"));

async function restart() {
  try {
    await Promise.all([buildMain(buildDir), buildBridge(buildDir)]);
  } catch (error) {
    // A failed build leaves the application that is already running in place.
    return console.error(error instanceof Error ? error.message : error);
  }
  if (application) {
    // With `finish` still attached, this planned exit would end the whole script. The wait keeps
    // two applications from running at once.
    application.off("exit", finish).kill("SIGTERM");
    await once(application, "exit");
  }
  application = spawn(runtimePath(), ["--enable-source-maps", join(buildDir, "main", "index.js")], {
    stdio: "inherit",
    env: { ...mainProcessEnv(), GRAVOMI_DEV_SERVER: pages.resolvedUrls?.local[0] },
  }).on("exit", finish);
}

function finish() {
  process.exit();
}
