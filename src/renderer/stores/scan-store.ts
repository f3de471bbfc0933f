import { create } from "zustand";

export interface RunningScan {
  text: string;
  cancel: () => void;
}

/** The searches for images in what was picked or dropped, on whichever page. */
export const useScanStore = create<{ scans: RunningScan[] }>(() => ({ scans: [] }));

/** Shows the scan until the returned function is called. */
export function showScan(scan: RunningScan): () => void {
  useScanStore.setState(({ scans }) => ({ scans: [...scans, scan] }));
  return () => useScanStore.setState(({ scans }) => ({ scans: scans.filter((other) => other !== scan) }));
}
