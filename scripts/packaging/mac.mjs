/*
 * Makes the macOS packages of one target: a zip and a disk image of the same application bundle.
 * The bundle is put together in the job's output folder first, then signed, and only then
 * archived. This order matters, because each archive takes the files as they lie there, and a
 * change after signing would break the signature.
 */
import { chmod, cp, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterPack } from "../after-pack.mjs";
import { fromRoot, runOrFail } from "../lib/project.mjs";
import { makeDiskImage } from "./disk-image.mjs";
import { stageApplication } from "./stage.mjs";
import { artifactPath, productName, version } from "./targets.mjs";

/** @param {import("./targets.mjs").PackJob} job */
export async function packMac(job) {
  const { target, outDir } = job;
  const bundle = `${productName}.app`;
  await assembleBundle(job, join(outDir, bundle, "Contents"));
  await afterPack({ platform: target.os, outDir, productName });
  // Running inside the output folder makes the paths in the zip start at the bundle. The "y"
  // stores symbolic links as links instead of copying what they point to.
  await runOrFail("zip", ["-qry", artifactPath(job, ".zip"), bundle], { cwd: outDir });

  // What the user drags the application onto. It is not left behind for other tools to follow.
  const applications = join(outDir, "Applications");
  await symlink("/Applications", applications);
  // The image takes the whole output folder, so the link is in it. The cleanup also runs on
  // failure, and removes the link, not the folder it points to.
  await makeDiskImage(outDir, productName, artifactPath(job, ".dmg")).finally(() => rm(applications));
}

/**
 * @param {import("./targets.mjs").PackJob} job
 * @param {string} contents
 */
async function assembleBundle(job, contents) {
  await stageApplication(job, join(contents, "Resources/app"));
  await cp(fromRoot("build/icon.icns"), join(contents, "Resources/icon.icns"));

  const launcher = join(contents, "MacOS", productName);
  await cp(fromRoot("build/mac-launcher.sh"), launcher);
  await chmod(launcher, 0o755);

  const template = await readFile(fromRoot("build/mac-info.plist"), "utf8");
  const architecture = job.target.cpu === "x64" ? "x86_64" : "arm64";
  const info = template.replaceAll("{version}", version).replaceAll("{architecture}", architecture);
  await writeFile(join(contents, "Info.plist"), info);
}
