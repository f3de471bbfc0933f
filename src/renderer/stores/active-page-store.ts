import { create } from "zustand";

interface ActivePageState {
  activeRoute: string;
  /** For the frame alone. */
  setActiveRoute(route: string): void;
}

export const useActivePageStore = create<ActivePageState>((set) => ({
  activeRoute: "",
  setActiveRoute: (activeRoute) => set({ activeRoute }),
}));

/** A page that was left is hidden, not unmounted: it must pause its shortcuts, timers and polls itself. */
export function usePageActive(id: string): boolean {
  return useActivePageStore((state) => state.activeRoute === id);
}
