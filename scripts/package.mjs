// Makes the installers and the feed files in "dist": npm run package -- [mac] [win] [linux] [--quick]
// With --quick the Windows installer is made in a fifth of the time, and is larger.

import { mkdirSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { artifactFolder, FEED_FILES, listArtifacts } from "./lib/artifacts.mjs";
import { setUp } from "./lib/setup.mjs";
import { runTool } from "./lib/tool.mjs";
import { packLinux } from "./packaging/linux.mjs";
import { packMac } from "./packaging/mac.mjs";
import { TARGETS } from "./packaging/targets.mjs";
import { assertTools } from "./packaging/tools.mjs";
import { packWindows } from "./packaging/windows.mjs";

await setUp({ browser: false });
const { buildApplication, makeBuildDir } = await import("./lib/build.mjs");
const { writeFeed } = await import("./packaging/feed.mjs");

const PACKERS = { mac: packMac, win: packWindows, linux: packLinux };

await runTool(async () => {
  const { values, positionals } = parseArgs({
    options: { quick: { type: "boolean" } },
    allowPositionals: true,
  });
  const targets = chooseTargets(positionals);
  assertTools(targets);
  const distDir = resolve(artifactFolder());
  clearArtifacts(distDir);

  const { buildDir, remove } = await makeBuildDir();
  try {
    console.log("==> 构建应用…");
    await buildApplication(buildDir);
    console.log(`==> 打包 ${targets.map(({ name }) => name).join("、")}…`);
    await allOrFail(
      targets.map((target) => {
        const outDir = join(distDir, "unpacked", target.name);
        return PACKERS[target.system]({ target, buildDir, outDir, distDir, isQuick: Boolean(values.quick) });
      }),
    );
  } catch (error) {
    // Half an installer must not be there for the publishing to find.
    clearArtifacts(distDir);
    throw error;
  } finally {
    await remove();
  }

  for (const system of new Set(targets.map(({ system }) => system))) await writeFeed(distDir, system);
  console.log([`✅ 打包完成：${distDir}`, ...listArtifacts(distDir)].join("\n   "));
});

/** @param {string[]} systems all of them when there is none */
function chooseTargets(systems) {
  const unknown = systems.find((system) => !Object.hasOwn(FEED_FILES, system));
  if (unknown) throw new Error(`未知系统 ${unknown}，可选：${Object.keys(FEED_FILES).join(" ")}`);
  return TARGETS.filter(({ system }) => systems.length === 0 || systems.includes(system));
}

/** Publishing uploads whatever lies in the folder, so it holds the result of one run only. @param {string} distDir */
function clearArtifacts(distDir) {
  mkdirSync(distDir, { recursive: true });
  const ours = listArtifacts(distDir).filter((name) => /^(Gravomi-|latest)/.test(name));
  for (const name of [...ours, "unpacked"]) rmSync(join(distDir, name), { recursive: true, force: true });
}

/** Unlike `Promise.all`, it fails only when nothing is being written any more. @param {Promise<void>[]} jobs */
async function allOrFail(jobs) {
  await Promise.allSettled(jobs);
  await Promise.all(jobs);
}
