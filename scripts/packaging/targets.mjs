import { readFileSync } from "node:fs";
import { join } from "node:path";
import { fromRoot } from "../lib/project.mjs";

/**
 * @typedef {object} Target
 * @property {string} name as it stands in the names of its files
 * @property {"mac" | "win" | "linux"} system
 * @property {"darwin" | "win32" | "linux"} os
 * @property {"x64" | "arm64"} cpu
 * @property {keyof typeof import("../lib/runtime.mjs").RUNTIME_FILES} id as the native packages name it
 *
 * @typedef {object} PackJob
 * @property {Target} target
 * @property {string} buildDir the built application
 * @property {string} outDir for the program as it will be installed
 * @property {string} distDir for the installers
 * @property {boolean} isQuick
 */

/** @type {Target[]} */
export const TARGETS = [
  { name: "mac-arm64", system: "mac", os: "darwin", cpu: "arm64", id: "darwin-arm64" },
  { name: "mac-x64", system: "mac", os: "darwin", cpu: "x64", id: "darwin-x64" },
  { name: "win-x64", system: "win", os: "win32", cpu: "x64", id: "win32-x64" },
  { name: "linux-x64", system: "linux", os: "linux", cpu: "x64", id: "linux-x64" },
];

/** @type {{ productName: string, version: string }} */
export const { productName, version } = JSON.parse(readFileSync(fromRoot("package.json"), "utf8"));

/**
 * @param {PackJob} job
 * @param {string} ending
 */
export function artifactPath({ distDir, target }, ending) {
  return join(distDir, `${productName}-${version}-${target.name}${ending}`);
}
