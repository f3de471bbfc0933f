/*
 * Plays a list of refusals to a fake rename, one per call, and compares how the retries end, for
 * the waiting and the blocking version alike.
 */
import { afterTest } from "@kit/cleanup";
import { systemError } from "@kit/tree";
import { errorCode } from "@shared/errors";
import { describe, expect, it, vi } from "vitest";
import { retryWhileHeld, retryWhileHeldSync } from "./held-files";

// The async wrapper turns what the blocking version throws into a rejection, so one test body
// serves both.
describe.each([
  ["waiting", (rename: () => void) => retryWhileHeld(async () => rename())],
  ["blocking", async (rename: () => void) => retryWhileHeldSync(rename)],
])("%s", (_, retry) => {
  // Five waits allow six attempts, so six refusals in a row let the last error through.
  it.each([
    ["win32", ["EPERM", "EBUSY"], "renamed"],
    ["win32", Array(6).fill("EBUSY"), "EBUSY"],
    ["win32", ["ENOENT"], "ENOENT"],
    ["darwin", ["EPERM"], "EPERM"],
  ] as const)("on %s, the refusals %j end as %s", async (platform, refusals, outcome) => {
    const spy = vi.spyOn(process, "platform", "get").mockReturnValue(platform);
    afterTest(() => spy.mockRestore());
    const left = [...refusals];
    const rename = () => {
      if (left.length > 0) throw systemError(left.shift());
    };

    expect(await retry(rename).then(() => "renamed", errorCode)).toBe(outcome);
  });
});
