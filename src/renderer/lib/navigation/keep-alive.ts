import { hasLongRequestUnderWay } from "@renderer/lib/requests/invoke";
import { hasImportDraft } from "@renderer/modules/import";
import { moduleRegistry } from "@renderer/modules/registry";
import { isPageInUse, isPageNeeded, usePageDirtyStore } from "@renderer/stores/page-dirty-store";
import { runningTasks } from "@renderer/stores/task-core";
import { useTaskStore } from "@renderer/stores/task-store";
import type { ModuleId } from "@shared/module";

export const MAX_KEEP_ALIVE = 4;

/** The pages that stay mounted, oldest visit first. Dirty pages stay even where that exceeds `max`. */
export function selectKeepAlive<Id>(
  previous: Id[],
  active: Id,
  max: number,
  isDirty: (id: Id) => boolean,
): Id[] {
  const others = previous.filter((id) => id !== active);
  const overflow = Math.max(0, others.length + 1 - max);
  const dropped = others.filter((id) => !isDirty(id)).slice(0, overflow);
  return [...others.filter((id) => !dropped.includes(id)), active];
}

/** Whether unmounting the page now would lose unsaved work or the result of its running task. */
export function isPageDirty(id: ModuleId): boolean {
  const ownTypes: readonly string[] = moduleRegistry.get(id)?.awaits ?? [];
  return (
    isPageNeeded(id) ||
    (id === "gallery" && hasImportDraft()) ||
    runningTasks(useTaskStore.getState().tasks).some((task) => ownTypes.includes(task.type))
  );
}

/** Whether reloading the window now would lose something. */
export function hasUnsavedWork(): boolean {
  const isAnyMarked = Object.values(usePageDirtyStore.getState().dirty).includes(true);
  return isAnyMarked || hasLongRequestUnderWay() || moduleRegistry.list().some(({ id }) => isPageDirty(id));
}

/** The pages of the tools work on files of this machine, whichever library is in use. */
export function usesLibrary(id: ModuleId): boolean {
  return !["compress", "superres", "removebg"].includes(id);
}

/** The titles of the pages that would lose something if another library came under them. */
export function pagesTiedToLibrary(): string[] {
  return moduleRegistry
    .list()
    .filter(({ id }) => usesLibrary(id) && isPageInUse(id))
    .map(({ title }) => title);
}
