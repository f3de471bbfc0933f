/*
 * Holds the choices for a scan report and carries them out. The report and the paths of restored
 * files become a proposal, which seeds four sets of ticks that the user then changes. Applying
 * sends the ticked keys through applyInPieces, whose outcome becomes the summary and a toast,
 * followed by a refresh of the gallery. A stop is a flag that is asked for during the run, so what
 * was registered before it is still reported.
 */
import { attempt } from "@renderer/lib/requests/attempt";
import { toggled } from "@renderer/lib/sets";
import { toastError, toastInfo, toastSuccess } from "@renderer/stores/toast-store";
import type { SyncReport, SyncResolutions } from "@shared/types";
import { useMemo, useRef, useState } from "react";
import { refreshGallery } from "../../store/gallery-store";
import { applyInPieces, type Outcome } from "./registration";

export type Resolution = ReturnType<typeof useResolution>;

export interface Ticks<Key> {
  keys: ReadonlySet<Key>;
  toggle: (key: Key) => void;
  /** Ticks all of these, or none when they are all ticked. */
  toggleAll: (all: Key[]) => void;
}

/** What the user chooses to do about a report, and what came of it. */
export function useResolution(report: SyncReport | null, focusPaths: string[]) {
  const proposed = useMemo(() => propose(report, focusPaths), [report, focusPaths]);
  const remove = useTicks(proposed.removeMissing);
  const register = useTicks(proposed.registerUnregistered);
  const move = useTicks(proposed.updateMoved);
  const trash = useTicks(proposed.trashCopies);
  const [isApplying, setApplying] = useState(false);
  /** Of a registration that takes longer, and can be stopped. */
  const [progress, setProgress] = useState("");
  // A ref and not state, because the running apply asks for it through its watcher. State would
  // give it the value of the render in which it started.
  const isStopped = useRef(false);
  const [summary, setSummary] = useState<Outcome | null>(null);

  async function apply(resolutions: SyncResolutions): Promise<void> {
    setApplying(true);
    // Without this reset, the stop of an earlier run would end this one too.
    isStopped.current = false;
    await attempt(async () => {
      const watcher = { isStopped: () => isStopped.current, onProgress: setProgress };
      const outcome = await applyInPieces(resolutions, report?.unregistered ?? [], watcher);
      // Not reached when applyInPieces throws, so a refused run keeps the ticks and the former
      // summary.
      setSummary(outcome);
      const { failed, left } = outcome;
      // A failure outranks a stop: one failed and 17 left gives an error, 17 left alone an info.
      const toast = failed.length > 0 ? toastError : left > 0 ? toastInfo : toastSuccess;
      toast(describeOutcome(outcome));
      void refreshGallery();
    });
    setApplying(false);
    setProgress("");
  }

  function stop(): void {
    isStopped.current = true;
    setProgress("正在停止…");
  }

  return {
    remove,
    register,
    move,
    trash,
    isApplying,
    progress,
    stop,
    summary,
    applyTicked: () =>
      apply({
        removeMissing: [...remove.keys],
        registerUnregistered: [...register.keys],
        updateMoved: [...move.keys],
        trashCopies: [...trash.keys],
      }),
    // Takes its paths from the caller and ignores the ticks, so a removal ticked meanwhile is not
    // carried out.
    registerOnly: (paths: string[]) =>
      apply({ removeMissing: [], registerUnregistered: paths, updateMoved: [] }),
  };
}

/** With most designs gone, the folder is the wrong one or not all there, and their records are all that is left. */
export function isMostlyMissing({ missing, archivedCount }: SyncReport): boolean {
  // 2 missing of 3 gives 4 > 3, which is most. Exactly half is not: 5 of 10 gives 10 > 10. An
  // empty library gives 0 > 0, so it isn't either.
  return missing.length * 2 > archivedCount;
}

/** Everything that loses nothing, or after a restore only the restored files. */
function propose(report: SyncReport | null, focusPaths: string[]): Required<SyncResolutions> {
  const unregistered = report?.unregistered.map(({ relPath }) => relPath) ?? [];
  // Restored paths that the report doesn't list as unregistered drop out in the filter, so they
  // get no tick.
  if (!report || focusPaths.length > 0) {
    return {
      removeMissing: [],
      registerUnregistered: unregistered.filter((path) => focusPaths.includes(path)),
      updateMoved: [],
      trashCopies: [],
    };
  }
  return {
    removeMissing: isMostlyMissing(report) ? [] : report.missing.map(({ imageId }) => imageId),
    registerUnregistered: unregistered,
    updateMoved: report.moved.map(({ imageId }) => imageId),
    // The seller may have put them there for a purpose.
    trashCopies: [],
  };
}

/**
 * Until the first click the ticks follow the proposal, and from then on the user's own set counts.
 * toggleAll compares counts alone, so it needs the full list that the keys come from: with 2 of 2
 * ticked it clears, with 1 of 2 it ticks both.
 */
function useTicks<Key>(proposed: Key[]): Ticks<Key> {
  const initial = useMemo(() => new Set(proposed), [proposed]);
  const [changed, setChanged] = useState<Set<Key>>();
  const keys = changed ?? initial;
  return {
    keys,
    toggle: (key) => setChanged(toggled(keys, key)),
    toggleAll: (all) => setChanged(new Set(keys.size === all.length ? [] : all)),
  };
}

/**
 * The three main counts are named even at zero, the others only above it.
 */
function describeOutcome(outcome: Outcome): string {
  const { removed, registered, updated, trashed, renamed, failed, left } = outcome;
  const copies = trashed > 0 ? `，${trashed} 个副本已移入回收站` : "";
  const renames = renamed.length > 0 ? `，其中 ${renamed.length} 个换了新货号` : "";
  const failures = failed.length > 0 ? `；${failed.length} 个处理失败` : "";
  const rest = left > 0 ? `；还有 ${left} 个没有补录` : "";
  return `${left > 0 ? "已停止" : "同步完成"}：移除 ${removed}，补录 ${registered}，更新路径 ${updated}${renames}${copies}${failures}${rest}`;
}
