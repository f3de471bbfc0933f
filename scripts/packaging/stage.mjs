import { existsSync } from "node:fs";
import { chmod, cp, mkdir, readdir, rename, rm } from "node:fs/promises";
import { basename, join, sep } from "node:path";
import { fromRoot, runOrFail } from "../lib/project.mjs";
import { RUNTIME_FILES, runtimePath } from "../lib/runtime.mjs";
import { assertNativeFiles } from "../postinstall-native.mjs";
import { writeLicenses } from "./licenses.mjs";

/** @typedef {import("./targets.mjs").Target} Target */

const MODEL_FILE = "resources/models/clip-vit-b32.onnx";

/**
 * Fills the folder that is the same on every system: the runtime, the build in "dist", and "node_modules".
 * @param {import("./targets.mjs").PackJob} job
 * @param {string} appDir
 */
export async function stageApplication({ target, buildDir }, appDir) {
  const nodeModules = join(appDir, "node_modules");
  await installPackages(appDir, target);
  assertNativeFiles(nodeModules, target);
  await cp(buildDir, join(appDir, "dist"), { recursive: true });
  // The build folder is a temporary one, which only its maker may open.
  await chmod(join(appDir, "dist"), 0o755);
  if (existsSync(fromRoot(MODEL_FILE))) await cp(fromRoot(MODEL_FILE), join(appDir, MODEL_FILE));

  const runtime = RUNTIME_FILES[target.id];
  // The package of the Windows runtime comes without the licence that all of them share.
  await cp(join(runtimePath(), "../../LICENSE"), join(nodeModules, runtime, "../../LICENSE"));
  await writeLicenses(appDir);
  await rename(join(nodeModules, runtime), join(appDir, basename(runtime)));
  await dropUnused(nodeModules, target);
  await rm(join(appDir, "package-lock.json"));
}

/**
 * @param {string} appDir
 * @param {Target} target
 */
async function installPackages(appDir, { os, cpu }) {
  await mkdir(appDir, { recursive: true });
  for (const file of ["package.json", "package-lock.json"]) await cp(fromRoot(file), join(appDir, file));
  const machine = [`--os=${os}`, `--cpu=${cpu}`, ...(os === "linux" ? ["--libc=glibc"] : [])];
  const manner = [
    "--ignore-scripts",
    "--no-bin-links",
    "--prefer-offline",
    "--no-audit",
    "--no-fund",
    "--loglevel=error",
  ];
  await runOrFail("npm", ["ci", "--omit=dev", "--include=optional", ...machine, ...manner], { cwd: appDir });
}

/**
 * The DirectML files stay on Windows: upscaling offers that device.
 * @param {string} nodeModules
 * @param {Target} target
 */
async function dropUnused(nodeModules, { id, os, cpu }) {
  const unused = [
    new RegExp(`^${RUNTIME_FILES[id].split("/")[0]}$`),
    new RegExp(`^better-sqlite3/(deps|src|prebuilds/(?!${id}\\.node$).+)$`),
    new RegExp(`^onnxruntime-node/bin/[^/]+/(?!${os}/${cpu}$)[^/]+/[^/]+$`),
    /^(@img\/[^/]*wasm32|@emnapi|node-addon-api)$/,
    /\.(map|d\.[cm]?ts)$/,
  ];
  for (const path of await readdir(nodeModules, { recursive: true })) {
    if (!unused.some((pattern) => pattern.test(path.replaceAll(sep, "/")))) continue;
    await rm(join(nodeModules, path), { recursive: true, force: true });
  }
}
