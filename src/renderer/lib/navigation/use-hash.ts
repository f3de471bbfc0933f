import { useSyncExternalStore } from "react";

/** The fragment of the window's address, with its "#". */
export function useHash(): string {
  return useSyncExternalStore(onHashChange, () => window.location.hash);
}

function onHashChange(listener: () => void): () => void {
  window.addEventListener("hashchange", listener);
  return () => window.removeEventListener("hashchange", listener);
}
