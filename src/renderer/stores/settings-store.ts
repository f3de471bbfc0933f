import { invoke } from "@renderer/lib/requests/invoke";
import type { AppSettings, SettingsPatch } from "@shared/types";
import { create } from "zustand";

interface SettingsState {
  settings: AppSettings | null;
  loaded: boolean;
  load(): Promise<void>;
  /** Sends only the given keys. A refusal rejects and leaves the settings as they were. */
  update(patch: SettingsPatch): Promise<void>;
  applyRemote(settings: AppSettings): void;
}

export const useSettingsStore = create<SettingsState>((set) => ({
  settings: null,
  loaded: false,
  load: async () => set({ settings: await invoke("settings:get"), loaded: true }),
  update: async (patch) => set({ settings: await invoke("settings:set", patch) }),
  applyRemote: (settings) => set({ settings, loaded: true }),
}));

/** Whether recognition uploads every picture to a paid service. */
export function useRecognisesInCloud(): boolean {
  return useSettingsStore(
    ({ settings }) => (settings?.embeddingProvider || "local-clip-onnx") !== "local-clip-onnx",
  );
}
