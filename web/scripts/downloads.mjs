import { STORAGE_BASE } from "../deployment.mjs";

/**
 * The links to one version's installers, under the names that the packaging gives them.
 * @param {string} version
 * @param {Date} now
 */
export function listDownloads(version, now) {
  /** @param {string} ending */
  const link = (ending) => `${STORAGE_BASE}/Gravomi-${version}-${ending}`;
  const isDual = isDualArchitecture(version);
  return {
    version,
    generatedAt: now.toISOString().slice(0, 10),
    mac: {
      dmg: link("mac-x64.dmg"),
      dmgArm64: isDual ? link("mac-arm64.dmg") : null,
    },
    win: { exe: link("win-x64-setup.exe") },
  };
}

/**
 * Releases after 0.5.0 come for both Mac processors.
 * @param {string} version
 */
function isDualArchitecture(version) {
  const [major = 0, minor = 0, patch = 0] = version.split(".").map(Number);
  return major > 0 || minor > 5 || (minor === 5 && patch > 0);
}
