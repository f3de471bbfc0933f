/** The stored spec version is a promise: every vector in the library was made by the model that it names. */
import { settingsService } from "@main/services/settings";
import { SETTING_KEYS } from "@shared/constants";

export function getStoredSpecVersion(): string | null {
  return settingsService.get(SETTING_KEYS.vectorSpecVersion) || null;
}

export function storeSpecVersion(specVersion: string): void {
  settingsService.set(SETTING_KEYS.vectorSpecVersion, specVersion);
}

/**
 * Withdraws the promise before vectors of `specVersion` can reach the library. Were it left standing, the
 * mixture would count as consistent as soon as the user switched back to the model that it names.
 */
export function forgetOtherSpecVersion(specVersion: string): void {
  const stored = getStoredSpecVersion();
  if (stored !== null && stored !== specVersion) storeSpecVersion("");
}
