import { useLayoutEffect } from "react";
import { create } from "zustand";

const useOpenBoxCount = create(() => 0);

/** Stands inside a dialog or a drawer, which is then counted for as long as it is shown. */
export function CountedAsOpen() {
  useLayoutEffect(() => {
    useOpenBoxCount.setState((count) => count + 1);
    return () => useOpenBoxCount.setState((count) => count - 1);
  }, []);
  return null;
}

export function useIsBoxOpen(): boolean {
  return useOpenBoxCount((count) => count > 0);
}

export function isBoxOpen(): boolean {
  return useOpenBoxCount.getState() > 0;
}
