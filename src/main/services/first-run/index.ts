// Kept in a file of its own, apart from the database: it belongs to this installation, not to the library.
import { rmSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomicallySync } from "@main/lib/files";
import { readStoredFields } from "@main/lib/stored-json";
import type { OnboardingIntent } from "@shared/ipc";
import { shell } from "@shell/index";

const INTENTS: readonly OnboardingIntent[] = ["cleanup", "edit", "archive"];

interface FirstRunState {
  unsignedGuideShown: boolean;
  unsignedGuideAt?: string;
  onboardingCompletedAt?: string;
  intent?: OnboardingIntent;
}

/** The guide explains how to let macOS or Windows trust the unsigned application. */
export function shouldShowUnsignedGuide(): boolean {
  const { platform } = shell.info;
  return (platform === "darwin" || platform === "win32") && !readState().unsignedGuideShown;
}

export function markUnsignedGuideShown(): void {
  writeState({ ...readState(), unsignedGuideShown: true, unsignedGuideAt: new Date().toISOString() });
}

export function isOnboardingCompleted(): boolean {
  return readState().onboardingCompletedAt !== undefined;
}

export function getOnboardingIntent(): OnboardingIntent | undefined {
  return readState().intent;
}

/** The user may skip the choice of an intent; an earlier one then stays. */
export function completeOnboarding(intent?: OnboardingIntent): void {
  const state = readState();
  writeState({ ...state, onboardingCompletedAt: new Date().toISOString(), intent: intent ?? state.intent });
}

export function resetFirstRunStateForTest(): void {
  try {
    rmSync(statePath());
  } catch {
    // Without a file there is nothing to reset.
  }
}

/** A missing or damaged file counts as a first start. */
function readState(): FirstRunState {
  const stored = readStoredFields(statePath());
  return {
    unsignedGuideShown: Boolean(stored.unsignedGuideShown),
    unsignedGuideAt: textOrNone(stored.unsignedGuideAt),
    onboardingCompletedAt: textOrNone(stored.onboardingCompletedAt),
    intent: INTENTS.find((intent) => intent === stored.intent),
  };
}

function writeState(state: FirstRunState): void {
  try {
    writeFileAtomicallySync(statePath(), JSON.stringify(state, null, 2));
  } catch {
    // The guide or the onboarding merely shows again at the next start.
  }
}

function statePath(): string {
  return join(shell.info.userDataDir, "first-run.json");
}

function textOrNone(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}
