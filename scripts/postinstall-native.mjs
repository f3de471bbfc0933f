/**
 * Nothing is compiled here: every native package brings its binaries. But they are optional dependencies,
 * which npm leaves out without a word when they do not fit or cannot be fetched.
 */

import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { RUNTIME_FILES } from "./lib/runtime.mjs";

/**
 * @param {string} nodeModules
 * @param {import("./packaging/targets.mjs").Target} target
 */
export function assertNativeFiles(nodeModules, target) {
  const missing = nativeFiles(target).filter(([folder, name]) => {
    const path = join(nodeModules, folder);
    return !existsSync(path) || !readdirSync(path).some((file) => name.test(file));
  });
  if (missing.length === 0) return;
  throw new Error(`${target.name} 缺少原生文件：${missing.map(([folder]) => folder).join("、")}`);
}

/**
 * @param {import("./packaging/targets.mjs").Target} target
 * @returns {[folder: string, name: RegExp][]}
 */
function nativeFiles({ id, os, cpu }) {
  const isWindows = os === "win32";
  const inference = `onnxruntime-node/bin/napi-v6/${os}/${cpu}`;
  const keyStoreAbi = { win32: "-msvc", linux: "-gnu", darwin: "" }[os];
  return [
    [join(RUNTIME_FILES[id], ".."), /^node(\.exe)?$/],
    ["better-sqlite3/prebuilds", new RegExp(`^${id}\\.node$`)],
    [`sqlite-vec-${isWindows ? "windows" : os}-${cpu}`, /^vec0\./],
    [inference, /^onnxruntime_binding\.node$/],
    [inference, /onnxruntime\..*(dll|dylib|so)/],
    [`@img/sharp-${id}/lib`, /\.node$/],
    [`@img/sharp-${isWindows ? id : `libvips-${id}`}/lib`, /^libvips-cpp/],
    [`@napi-rs/keyring-${id}${keyStoreAbi}`, /\.node$/],
  ];
}
