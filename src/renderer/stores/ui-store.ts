import { create } from "zustand";

export type SettingsTab = "overview" | "gallery" | "ai" | "collab" | "appearance" | "help";
export type SettingsAiSub = "dedupe" | "superres" | "removebg" | "segment" | "infringement";
export type SettingsGallerySub = "location" | "structure";
export type SettingsSub = SettingsAiSub | SettingsGallerySub;

/** Where the settings page is to open. That page clears each value once it has used it. */
interface UIState {
  pendingSettingsTab: SettingsTab | null;
  pendingSettingsSub: SettingsSub | null;
  setPendingSettingsTab(tab: SettingsTab | null): void;
  setPendingSettingsSub(sub: SettingsSub | null): void;
}

export const useUIStore = create<UIState>((set) => ({
  pendingSettingsTab: null,
  pendingSettingsSub: null,
  setPendingSettingsTab: (pendingSettingsTab) => set({ pendingSettingsTab }),
  setPendingSettingsSub: (pendingSettingsSub) => set({ pendingSettingsSub }),
}));

/** If the current page's guard stops the navigation, tab and sub-page wait for the next visit. */
export function openSettings(tab: SettingsTab, sub?: SettingsSub): void {
  useUIStore.setState({ pendingSettingsTab: tab, pendingSettingsSub: sub ?? null });
  window.location.hash = "/settings";
}
