/*
 * Runs the first-run functions against a real first-run.json in the test shell's user data folder,
 * and checks both their answers and the stored fields. The functions keep no state in memory, so a
 * test can write or block the file by hand and ask straight away.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { installTestShell, testShell } from "@kit/shell";
import { expect, it } from "vitest";
import {
  completeOnboarding,
  getOnboardingIntent,
  isOnboardingCompleted,
  markUnsignedGuideShown,
  resetFirstRunStateForTest,
  shouldShowUnsignedGuide,
} from "./index";

const statePath = () => join(testShell().info.userDataDir, "first-run.json");
/**
 * Entries instead of an object, so that the order counts too and a field stored by mistake shows
 * up.
 */
const storedFields = () => Object.entries(JSON.parse(readFileSync(statePath(), "utf8")));
const isoTime = expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/);

it.each([
  ["darwin", true],
  ["win32", true],
  ["linux", false],
] as const)("on %s the guide is due until it was shown: %s", (platform, isDue) => {
  installTestShell({ platform });
  expect(shouldShowUnsignedGuide()).toBe(isDue);

  markUnsignedGuideShown();

  expect(shouldShowUnsignedGuide()).toBe(false);
});

it("keeps what earlier changes have stored, until it is reset", () => {
  completeOnboarding("edit");
  markUnsignedGuideShown();
  // Without an intent, this call must leave the earlier "edit" in place.
  completeOnboarding();

  // The order is that of the literal in readState, not of the calls: the guide comes first
  // although onboarding was completed before it.
  expect(storedFields()).toEqual([
    ["unsignedGuideShown", true],
    ["unsignedGuideAt", isoTime],
    ["onboardingCompletedAt", isoTime],
    ["intent", "edit"],
  ]);

  resetFirstRunStateForTest();
  expect(existsSync(statePath())).toBe(false);
});

it.each(["{ not json", "null", '{ "intent": "dance", "onboardingCompletedAt": 1, "other": 1 }'])(
  "takes %s for a first start and replaces it",
  (content) => {
    // In the third content the intent is unknown and the time is a number, so both read as
    // undefined; "other" is not copied by readState and so vanishes with the next write.
    writeFileSync(statePath(), content);
    expect([isOnboardingCompleted(), getOnboardingIntent()]).toEqual([false, undefined]);

    completeOnboarding();

    expect(storedFields()).toEqual([
      ["unsignedGuideShown", false],
      ["onboardingCompletedAt", isoTime],
    ]);
  },
);

it("lets the user go on when the state cannot be written", () => {
  // A folder in the file's place makes the write fail, which writeState swallows.
  mkdirSync(statePath());

  completeOnboarding("edit");

  expect(isOnboardingCompleted()).toBe(false);
});
