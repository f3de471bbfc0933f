/*
 * Checks that `prepareProfile` deletes a profile's lock when the link names another host, and
 * leaves it when it names this one.
 */
import { lstatSync, symlinkSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { tempDir } from "@kit/temp";
import { expect, it } from "vitest";
import { prepareProfile } from "./profile";

it.skipIf(process.platform === "win32")("frees a profile that another computer has locked", async () => {
  const isLockedAfter = async (holder: string) => {
    const profile = tempDir();
    const lock = join(profile, "SingletonLock");
    symlinkSync(holder, lock);
    await prepareProfile(profile);
    // The link's target doesn't exist, so `lstatSync` must look at the link itself; following it
    // would find nothing either way.
    return Boolean(lstatSync(lock, { throwIfNoEntry: false }));
  };

  expect(await isLockedAfter("old-laptop-4711")).toBe(false);
  expect(await isLockedAfter(`${hostname()}-4711`)).toBe(true);
});
