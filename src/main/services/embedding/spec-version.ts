/** The stored spec version is a promise: every vector in the library was made by the model that it names. */
import { holdsHostCopy } from "@main/services/connection-state";
import { settingsService } from "@main/services/settings";
import { vectorStore } from "@main/services/vector";
import { SETTING_KEYS } from "@shared/constants";

/** Vectors can be compared only when they agree in both. */
export interface VectorSpace {
  specVersion: string;
  /** Tells apart the model files and their inputs, or the cloud models and endpoints, that share one spec version. */
  modelIdentity: string;
}

export function isSameSpace(a: VectorSpace, b: VectorSpace): boolean {
  return a.specVersion === b.specVersion && a.modelIdentity === b.modelIdentity;
}

export function getStoredSpecVersion(): string | null {
  return settingsService.get(SETTING_KEYS.vectorSpecVersion) || null;
}

/** Null when no promise was ever made. The version of a withdrawn one is empty, as is an unknown identity. */
export function getStoredSpace(): VectorSpace | null {
  const specVersion = settingsService.get(SETTING_KEYS.vectorSpecVersion);
  const modelIdentity = settingsService.get(SETTING_KEYS.vectorModelIdentity) ?? "";
  return specVersion === undefined ? null : { specVersion, modelIdentity };
}

/** Without an identity, that of the next cloud model to be loaded under this version is adopted. */
export function storeSpecVersion(specVersion: string, modelIdentity = ""): void {
  settingsService.set(SETTING_KEYS.vectorModelIdentity, modelIdentity);
  settingsService.set(SETTING_KEYS.vectorSpecVersion, specVersion);
}

/** To be called before vectors of this model can reach the library. The first ones make the promise. */
export function admitVectorsOf(space: VectorSpace): void {
  const isFirst = getStoredSpace() === null && !holdsHostCopy() && vectorStore.count() === 0;
  if (isFirst) storeSpecVersion(space.specVersion, space.modelIdentity);
  else forgetOtherSpecVersion(space.specVersion);
}

/**
 * Withdraws the promise before vectors of `specVersion` can reach the library. Were it left standing, the
 * mixture would count as consistent as soon as the user switched back to the model that it names.
 */
export function forgetOtherSpecVersion(specVersion: string): void {
  const stored = getStoredSpecVersion();
  if (stored !== null && stored !== specVersion) withdrawSpecVersion();
}

/** For a model that has just been loaded: under the stored version, another model is a broken promise too. */
export function checkModelIdentity(
  { specVersion, modelIdentity }: VectorSpace,
  kind: "local" | "cloud",
): void {
  if (getStoredSpecVersion() !== specVersion) return;
  const stored = settingsService.get(SETTING_KEYS.vectorModelIdentity);
  // Vectors without an identity are older than the present input, but those of a cloud cost money to replace.
  if (!stored && kind === "cloud") storeSpecVersion(specVersion, modelIdentity);
  else if (stored !== modelIdentity) withdrawSpecVersion();
}

export function withdrawSpecVersion(): void {
  settingsService.set(SETTING_KEYS.vectorSpecVersion, "");
}
