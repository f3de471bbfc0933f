import type { ModuleId } from "@shared/module";
import { useEffect } from "react";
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

/** For work on a page that would go with it: the page stays mounted, however many others are visited. */
export function usePageWork(page: ModuleId, hasWork: boolean): void {
  useMark(page, hasWork);
}

const FILES_MARK = ":files";

/**
 * For a page's list of chosen files, which is quickly made again: it holds back a reload that the program
 * makes by itself, but keeps no page mounted and does not make the window ask before it closes.
 */
export function useChosenFiles(page: ModuleId, hasFiles: boolean): void {
  useMark(page + FILES_MARK, hasFiles);
}

const RESULT_MARK = ":result";

/** For a result that was used, and may still be wanted: its page stays mounted, but the window closes without asking. */
export function useShownResult(page: ModuleId, hasResult: boolean): void {
  useMark(page + RESULT_MARK, hasResult);
}

/** Whether the page must stay mounted for what it holds. */
export function isPageNeeded(page: ModuleId): boolean {
  return marks().some((id) => id === page || id === page + RESULT_MARK);
}

function useMark(id: string, isMarked: boolean): void {
  useEffect(() => {
    setPageDirty(id, isMarked);
    return () => setPageDirty(id, false);
  }, [id, isMarked]);
}

export function holdsUnsavedWork(): boolean {
  return marks().some((id) => !id.endsWith(FILES_MARK) && !id.endsWith(RESULT_MARK));
}

/** Whether the page holds anything of the user's, be it only a list of files. */
export function isPageInUse(page: ModuleId): boolean {
  return marks().some((id) => id === page || id.startsWith(`${page}:`));
}

function marks(): string[] {
  const { dirty } = usePageDirtyStore.getState();
  return Object.keys(dirty).filter((id) => dirty[id]);
}
