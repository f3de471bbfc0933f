/*
 * Keeps the latest capability status, whether `load` fetched it or `applyRemote` was handed it,
 * and answers `has` from it. A new status replaces the old one whole.
 */
import { invoke } from "@renderer/lib/requests/invoke";
import type { Capability } from "@shared/module";
import type { CapabilityStatus } from "@shared/types";
import { create } from "zustand";

interface CapabilityState {
  status: CapabilityStatus | null;
  loaded: boolean;
  load(): Promise<void>;
  applyRemote(status: CapabilityStatus): void;
  has(capability: Capability): boolean;
}

export const useCapabilityStore = create<CapabilityState>((set, get) => ({
  status: null,
  loaded: false,
  // If the request fails, the error goes to the caller and both fields stay as they were.
  load: async () => set({ status: await invoke("capabilities:status"), loaded: true }),
  applyRemote: (status) => set({ status, loaded: true }),
  // False until a status has arrived.
  has: (capability) => get().status?.[capability].available ?? false,
}));
