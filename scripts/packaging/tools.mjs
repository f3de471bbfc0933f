/*
 * Stops packaging early when a program it needs is missing, with the install command for this
 * machine.
 */
import { spawnSync } from "node:child_process";

const ZIP = { program: "zip", debian: "zip", homebrew: "zip" };
const XORRISO = { program: "xorriso", debian: "xorriso", homebrew: "xorriso" };
const NSIS = { program: "makensis", debian: "nsis", homebrew: "makensis" };

/** A Mac makes disk images with a tool of its own. */
const TOOLS = { mac: process.platform === "darwin" ? [ZIP] : [ZIP, XORRISO], win: [NSIS], linux: [] };

/** @param {import("./targets.mjs").Target[]} targets */
export function assertTools(targets) {
  // Targets of one system share the same tool objects, so the set keeps zip once for both Mac
  // targets.
  const needed = new Set(targets.flatMap(({ system }) => TOOLS[system]));
  // The error is set when a program could not be started; a non-zero exit code does not count as
  // missing.
  const missing = [...needed].filter(({ program }) => spawnSync(program, ["-h"], { stdio: "ignore" }).error);
  if (missing.length === 0) return;

  const [installer, packages] =
    process.platform === "darwin"
      ? ["brew install", missing.map(({ homebrew }) => homebrew)]
      : ["apt-get install", missing.map(({ debian }) => debian)];
  const programs = missing.map(({ program }) => program).join("、");
  throw new Error(`缺少打包工具 ${programs}，请先安装：${installer} ${packages.join(" ")}`);
}
