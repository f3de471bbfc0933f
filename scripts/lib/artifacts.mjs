/** What a release consists of. The update check and the web site's download list rely on these names. */

import { readdirSync } from "node:fs";
import { extname } from "node:path";

export const FEED_FILES = { mac: "latest-mac.yml", win: "latest.yml", linux: "latest-linux.yml" };

const ARTIFACT_NAMES = Object.values(FEED_FILES);
const ARTIFACT_EXTS = [".dmg", ".zip", ".exe", ".blockmap"];

export function artifactFolder() {
  return process.env.DIST_DIR || "dist";
}

/** @param {string} name */
export function isFeedFile(name) {
  return ARTIFACT_NAMES.includes(name);
}

/**
 * The feed files come last: uploaded in this order, no feed names an installer that is not there yet.
 * @param {string} folder
 */
export function listArtifacts(folder) {
  const names = readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => name)
    .sort();
  const installers = names.filter((name) => ARTIFACT_EXTS.includes(extname(name).toLowerCase()));
  return [...installers, ...names.filter(isFeedFile)];
}

/**
 * @param {number} bytes
 * @param {number} megabyteDecimals
 */
export function fmtSize(bytes, megabyteDecimals) {
  if (bytes >= 1024 ** 2) return `${(bytes / 1024 ** 2).toFixed(megabyteDecimals)} MB`;
  return bytes >= 1024 ? `${(bytes / 1024).toFixed(1)} KB` : `${bytes} B`;
}
