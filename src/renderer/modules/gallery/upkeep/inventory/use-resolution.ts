import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toggled } from "@renderer/lib/sets";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import type { SyncApplySummary, SyncReport, SyncResolutions } from "@shared/types";
import { useMemo, useState } from "react";
import { refreshGallery } from "../../store/gallery-store";

export type Resolution = ReturnType<typeof useResolution>;

export interface Ticks<Key> {
  keys: ReadonlySet<Key>;
  toggle: (key: Key) => void;
}

/** What the user chooses to do about a report, and what came of it. */
export function useResolution(report: SyncReport | null, focusPaths: string[]) {
  const proposed = useMemo(() => propose(report, focusPaths), [report, focusPaths]);
  const remove = useTicks(proposed.removeMissing);
  const register = useTicks(proposed.registerUnregistered);
  const move = useTicks(proposed.updateMoved);
  const [isApplying, setApplying] = useState(false);
  const [summary, setSummary] = useState<SyncApplySummary | null>(null);

  async function apply(resolutions: SyncResolutions): Promise<void> {
    setApplying(true);
    await attempt(async () => {
      const applied = await invoke("sync:apply", resolutions);
      setSummary(applied);
      (applied.failed.length > 0 ? toastError : toastSuccess)(describeOutcome(applied));
      void refreshGallery();
    });
    setApplying(false);
  }

  return {
    remove,
    register,
    move,
    isApplying,
    summary,
    applyTicked: () =>
      apply({
        removeMissing: [...remove.keys],
        registerUnregistered: [...register.keys],
        updateMoved: [...move.keys],
      }),
    registerOnly: (paths: string[]) =>
      apply({ removeMissing: [], registerUnregistered: paths, updateMoved: [] }),
  };
}

/** Everything, or after a restore only the restored files. */
function propose(report: SyncReport | null, focusPaths: string[]): SyncResolutions {
  const unregistered = report?.unregistered.map(({ relPath }) => relPath) ?? [];
  if (!report || focusPaths.length > 0) {
    return {
      removeMissing: [],
      registerUnregistered: unregistered.filter((path) => focusPaths.includes(path)),
      updateMoved: [],
    };
  }
  return {
    removeMissing: report.missing.map(({ imageId }) => imageId),
    registerUnregistered: unregistered,
    updateMoved: report.moved.map(({ imageId }) => imageId),
  };
}

function useTicks<Key>(proposed: Key[]): Ticks<Key> {
  const initial = useMemo(() => new Set(proposed), [proposed]);
  const [changed, setChanged] = useState<Set<Key>>();
  const keys = changed ?? initial;
  return { keys, toggle: (key) => setChanged(toggled(keys, key)) };
}

function describeOutcome({ removed, registered, updated, renamed, failed }: SyncApplySummary): string {
  const renames = renamed.length > 0 ? `，其中 ${renamed.length} 个已分配新序号` : "";
  const failures = failed.length > 0 ? `；${failed.length} 个补录失败` : "";
  return `同步完成：移除 ${removed}，补录 ${registered}，更新路径 ${updated}${renames}${failures}`;
}
