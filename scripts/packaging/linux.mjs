import { chmod, copyFile } from "node:fs/promises";
import { join } from "node:path";
import { fromRoot } from "../lib/project.mjs";
import { stageApplication } from "./stage.mjs";

/**
 * A folder without an installer. No seller uses Linux; it is the package that the tests can start.
 * @param {import("./targets.mjs").PackJob} job
 */
export async function packLinux(job) {
  await stageApplication(job, join(job.outDir, "app"));
  const launcher = join(job.outDir, "gravomi");
  await copyFile(fromRoot("build/linux-launcher.sh"), launcher);
  await chmod(launcher, 0o755);
}
