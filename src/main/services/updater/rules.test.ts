/*
 * Checks the two decisions behind an offer, whether a version is newer and which file fits the
 * machine, as plain tables without shell or network.
 */
import { expect, it } from "vitest";
import { extractDownloadUrl, isSemverNewer } from "./rules";

// Parts compare as numbers, so 0.10.0 beats 0.9.9. A capital "V" does not match and makes the
// version unreadable.
it.each([
  ["0.6.1", "0.6.0", true],
  ["0.6.0", "0.6.0", false],
  ["0.5.9", "0.6.0", false],
  [" v0.10.0", "0.9.9", true],
  ["0.7.0-beta", "0.6.0", true],
  ["0.6.0", "0.6.0-beta", false],
  ["V1.0.0", "0.6.0", false],
  ["latest", "0.6.0", false],
])("%s against %s is newer: %s", (candidate, current, isNewer) => {
  expect(isSemverNewer(candidate, current)).toBe(isNewer);
});

// The extension outranks the processor: an arm64 archive loses to an x64 disk image.
it.each([
  ["darwin", "arm64", ["a-mac-arm64.zip", "a-mac-x64.dmg"], "a-mac-x64.dmg"],
  ["darwin", "x64", ["a-mac-arm64.zip", "a-mac-x64.zip"], "a-mac-x64.zip"],
  ["darwin", "x64", ["a-mac.zip"], "a-mac.zip"],
  ["win32", "x64", ["", "a.zip", "https://host/x/setup.EXE"], "setup.EXE"],
  ["linux", "x64", ["a.deb", "a.AppImage"], "a.AppImage"],
  ["win32", "x64", [""], undefined],
] as const)("on %s %s takes from %j the file %s", (platform, arch, urls, fileName) => {
  const files = urls.map((url) => ({ url }));

  expect(extractDownloadUrl({ files }, platform, arch)?.fileName).toBe(fileName);
});
