import { writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { buildMain, makeBuildDir } from "./build.mjs";
import { runNode } from "./project.mjs";

/**
 * Bundles a TypeScript file and runs it as a process of its own. What it opened through the test kit is
 * closed when it has run to its end.
 * @param {string} file
 * @param {string[]} [args]
 */
export async function runScript(file, args = []) {
  const { buildDir, remove } = await makeBuildDir();
  try {
    const entry = join(buildDir, "entry.js");
    await writeFile(entry, entrySource(resolve(file), buildDir));
    await buildMain(buildDir, { script: entry });
    return await runNode(["--enable-source-maps", join(buildDir, "main", "script.js"), ...args]);
  } finally {
    await remove();
  }
}

/**
 * @param {string} file
 * @param {string} buildDir
 */
function entrySource(file, buildDir) {
  return `
    import { cleanUp } from "@kit/cleanup";
    process.env.GRAVOMI_TEST_BUILD = ${JSON.stringify(join(buildDir, "app"))};
    import(${JSON.stringify(file)}).finally(cleanUp).then(() => process.exit());`;
}
