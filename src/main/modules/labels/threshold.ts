// How sure the labeller must be, from 0 to 1. The page calls it "严格程度".

import { settingsService } from "@main/services/settings";
import { DEFAULT_THRESHOLD } from "@shared/label-terms";

const THRESHOLD_KEY = "label_ai_threshold";

export function getThreshold(): number {
  const stored = Number.parseFloat(settingsService.get(THRESHOLD_KEY) ?? "");
  return Number.isFinite(stored) ? stored : DEFAULT_THRESHOLD;
}

/** Answers the value as it was stored. */
export function setThreshold(value: number): number {
  const threshold = Math.min(1, Math.max(0, value));
  settingsService.set(THRESHOLD_KEY, String(threshold));
  return threshold;
}
