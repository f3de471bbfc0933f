import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";

/**
 * One file with the licences of the runtime, of the installed packages and of what the pages bundle.
 * @param {string} appDir
 */
export async function writeLicenses(appDir) {
  const { packages } = JSON.parse(await readFile(join(appDir, "node_modules/.package-lock.json"), "utf8"));
  const sections = [await readFile(join(appDir, "dist/pages/licenses.md"), "utf8")];
  for (const folder of Object.keys(packages)) sections.push(await describePackage(join(appDir, folder)));
  await writeFile(join(appDir, "LICENSES.md"), sections.join("\n"));
}

/** @param {string} folder */
async function describePackage(folder) {
  const { name, version, license, repository } = JSON.parse(
    await readFile(join(folder, "package.json"), "utf8"),
  );
  const files = (await readdir(folder)).filter((file) => /^(licen[cs]e|copying|notice)/i.test(file));
  const texts = await Promise.all(files.map((file) => readFile(join(folder, file), "utf8")));
  const whereElse = `See the README in its folder, and ${repository?.url ?? repository ?? "its page on npm"}\n`;
  return `## ${name} - ${version} (${license})\n\n${texts.join("\n") || whereElse}`;
}
