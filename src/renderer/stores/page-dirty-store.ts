import { useEffect, useId } from "react";
import { create } from "zustand";

interface PageDirtyState {
  dirty: Record<string, boolean>;
  setPageDirty(id: string, dirty: boolean): void;
}

export const usePageDirtyStore = create<PageDirtyState>((set, get) => ({
  dirty: {},
  setPageDirty(id, dirty) {
    if ((get().dirty[id] ?? false) !== dirty) set({ dirty: { ...get().dirty, [id]: dirty } });
  },
}));

/** Marks a page as holding unsaved work, which keeps it mounted. Cheap enough to call on every redraw. */
export const { setPageDirty } = usePageDirtyStore.getState();

/** For lesser work, such as a list of chosen files: it holds back a reload of the window, but keeps no page. */
export function useUnsavedWork(isUnsaved: boolean): void {
  const id = useId();
  useEffect(() => {
    setPageDirty(id, isUnsaved);
    return () => setPageDirty(id, false);
  }, [id, isUnsaved]);
}
