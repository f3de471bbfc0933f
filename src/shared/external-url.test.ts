/*
 * Each row pairs a link with the platforms that admit it; an empty list means none of the three
 * does. The settings link must match exactly.
 */
import { expect, it } from "vitest";
import { isAllowedExternalUrl, MAC_SECURITY_PREFS_URL } from "./external-url";

const PLATFORMS = ["darwin", "win32", "linux"];

it.each([
  ["http://example.com", PLATFORMS],
  ["HTTPS://example.com", PLATFORMS],
  [MAC_SECURITY_PREFS_URL, ["darwin"]],
  [MAC_SECURITY_PREFS_URL.split("?")[0]!, []],
  [`${MAC_SECURITY_PREFS_URL}&more`, []],
  ["file:///etc/passwd", []],
  ["mailto:someone@example.com", []],
  ["javascript:open('https://example.com')", []],
  ["ms-msdt:/id\nhttps://example.com", []],
])("admits %j on %j", (url, platforms) => {
  // The pattern is anchored to the whole text, so "https" on a second line doesn't count.
  expect(PLATFORMS.filter((platform) => isAllowedExternalUrl(url, platform))).toEqual(platforms);
});
