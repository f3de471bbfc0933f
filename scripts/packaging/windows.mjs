import { join } from "node:path";
import { fromRoot, runOrFail } from "../lib/project.mjs";
import { stageApplication } from "./stage.mjs";
import { artifactPath, version } from "./targets.mjs";

/** @param {import("./targets.mjs").PackJob} job */
export async function packWindows(job) {
  await stageApplication(job, join(job.outDir, "app"));
  await compile("windows-launcher.nsi", { OUT: join(job.outDir, "Gravomi.exe") });
  await compile("windows-setup.nsi", {
    OUT: artifactPath(job, "-setup.exe"),
    FILES: job.outDir,
    COMPRESSOR: job.isQuick ? "zlib" : "/SOLID lzma",
  });
}

/**
 * @param {string} script
 * @param {Record<string, string>} values
 */
function compile(script, values) {
  // The version fields of a program file take four numbers and no suffix.
  const all = { ...values, VERSION: version, FILE_VERSION: `${version.split(/[-+]/)[0]}.0` };
  const definitions = Object.entries(all).map(([name, value]) => `-D${name}=${value}`);
  return runOrFail("makensis", [
    "-V2",
    "-WX",
    "-INPUTCHARSET",
    "UTF8",
    ...definitions,
    fromRoot("build", script),
  ]);
}
