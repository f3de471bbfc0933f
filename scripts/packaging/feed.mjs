import { createHash } from "node:crypto";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { stringify } from "yaml";
import { FEED_FILES, listArtifacts } from "../lib/artifacts.mjs";
import { fromRoot } from "../lib/project.mjs";
import { productName, version } from "./targets.mjs";

/**
 * The file from which an installed Gravomi learns of this version.
 * @param {string} distDir
 * @param {keyof typeof FEED_FILES} system
 */
export async function writeFeed(distDir, system) {
  const files = [];
  for (const url of listArtifacts(distDir)) {
    if (!url.startsWith(`${productName}-${version}-${system}-`)) continue;
    const content = await readFile(join(distDir, url));
    files.push({ url, sha512: createHash("sha512").update(content).digest("base64"), size: content.length });
  }
  const releaseNotes = notesOf(version, await readFile(fromRoot("RELEASE_NOTES.md"), "utf8").catch(() => ""));
  await writeFile(
    join(distDir, FEED_FILES[system]),
    stringify({ version, files, releaseNotes }, { lineWidth: 0 }),
  );
}

/**
 * What stands under the version's "##" heading, without the marks that the update dialog would show as they are.
 * @param {string} version
 * @param {string} markdown
 */
export function notesOf(version, markdown) {
  const section = markdown
    .split(/^## /m)
    .slice(1)
    .find((text) => /\d+\.\d+\.\d+[\w.-]*/.exec(text)?.[0] === version);
  return (
    section
      ?.replace(/^.*/, "")
      .replace(/^#+ |\*\*|`/gm, "")
      .trim() || undefined
  );
}
