/*
 * Checks that a second opening of the settings replaces the first one's tab and sub-page together.
 */
import { expect, it } from "vitest";
import { openSettings, useUIStore } from "./ui-store";

it("clears a sub-page that an earlier opening of the settings left pending", () => {
  openSettings("ai", "infringement");
  openSettings("gallery");

  expect(useUIStore.getState()).toMatchObject({ pendingSettingsTab: "gallery", pendingSettingsSub: null });
});
