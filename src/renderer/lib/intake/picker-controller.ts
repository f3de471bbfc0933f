// The rules for scans that overlap: no batch may be lost to another, and none may come back after the
// user has replaced or cleared the list.

import type { ScanFolderResult, ScannedFile } from "@shared/types";
import { mergePreviewItems } from "./intake";

export interface PickerControllerOptions<T> {
  toItem: (file: ScannedFile) => T;
  /** Must apply `updater` to the list as it is then, never to a copy taken earlier. */
  setItems: (updater: (current: T[]) => T[]) => void;
}

export interface PickerOutcome<T> {
  result: ScanFolderResult;
  /** Paths that were in the list already are among them. */
  scanned: T[];
  /** False when the scan found no image, and the list was left alone. */
  committed: boolean;
}

export interface PickerController<T> {
  /** The listener hears when `isBusy` changes. Returns the function that unsubscribes it. */
  subscribe(listener: () => void): () => void;
  isBusy(): boolean;
  /** Voids every scan in flight. */
  invalidate(): void;
  /** Voids every scan in flight, and waits for none of them any longer. */
  cancel(): void;
  /** Null when the scan was voided while it ran. */
  append(scan: Promise<ScanFolderResult>): Promise<PickerOutcome<T> | null>;
  /** Like `append`, and voids every earlier scan. */
  replace(scan: Promise<ScanFolderResult>): Promise<PickerOutcome<T> | null>;
}

export function createPickerController<T extends { path: string }>(
  options: PickerControllerOptions<T>,
): PickerController<T> {
  const listeners = new Set<() => void>();
  let generation = 0;
  let pending = 0;
  let cancellation = newCancellation();

  async function land(scan: Promise<ScanFolderResult>, combine: (current: T[], scanned: T[]) => T[]) {
    const startedIn = generation;
    if (++pending === 1) notify();
    try {
      const result = await Promise.race([scan, cancellation.reached]);
      if (!result || generation !== startedIn) return null;

      const scanned = result.files.map((file) => options.toItem(file));
      const committed = scanned.length > 0;
      if (committed) options.setItems((current) => combine(current, scanned));
      return { result, scanned, committed };
    } finally {
      if (--pending === 0) notify();
    }
  }

  function notify(): void {
    for (const listener of listeners) listener();
  }

  return {
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    isBusy: () => pending > 0,
    invalidate() {
      generation++;
    },
    cancel() {
      generation++;
      cancellation.reach();
      cancellation = newCancellation();
    },
    append: (scan) => land(scan, mergePreviewItems),
    replace(scan) {
      generation++;
      return land(scan, (_, scanned) => scanned);
    },
  };
}

function newCancellation() {
  let reach = () => {};
  const reached = new Promise<null>((resolve) => {
    reach = () => resolve(null);
  });
  return { reached, reach: () => reach() };
}
