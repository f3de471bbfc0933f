/**
 * A build folder holds `main/` (the main process), `bridge.js` and `pages/`. It must lie below the
 * project's folder, where the main process finds its native packages.
 */

import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { join } from "node:path";
import { build } from "vite";
import { common } from "../../vite.config.js";
import { fromRoot } from "./project.mjs";

/** A folder for a build that is thrown away, so that it disturbs no other. */
export async function makeBuildDir() {
  await mkdir(fromRoot("dist"), { recursive: true });
  const buildDir = await mkdtemp(fromRoot("dist", "temporary-"));
  return { buildDir, remove: () => rm(buildDir, { recursive: true, force: true }) };
}

/** @param {string} buildDir */
export async function buildApplication(buildDir) {
  await Promise.all([buildMain(buildDir), buildBridge(buildDir), buildPages(join(buildDir, "pages"))]);
}

/**
 * @param {string} buildDir
 * @param {Record<string, string>} [entries] source files by the name of their bundle
 * @param {import("vite").BuildOptions} [options]
 */
export function buildMain(buildDir, entries = { index: "src/main/index.ts" }, options = {}) {
  return bundle({
    ssr: true,
    target: "node24",
    outDir: join(buildDir, "main"),
    emptyOutDir: true,
    sourcemap: true,
    rolldownOptions: { input: entries, output: { chunkFileNames: "[name]-[hash].js" } },
    ...options,
  });
}

/** @param {string} buildDir */
export function buildBridge(buildDir) {
  return bundle({
    lib: { entry: "src/bridge/index.ts", name: "bridge", formats: ["iife"], fileName: () => "bridge.js" },
    outDir: buildDir,
    emptyOutDir: false,
    minify: false,
  });
}

/**
 * @param {string} outDir
 * @param {"production" | "development"} [mode]
 */
export function buildPages(outDir, mode = "production") {
  return build({ configFile: fromRoot("vite.config.js"), mode, logLevel: "warn", build: { outDir } });
}

/** @param {import("vite").BuildOptions} options */
function bundle(options) {
  return build({
    ...common,
    root: fromRoot(),
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    build: options,
  });
}
