// The browser's own question before the window closes or reloads, for as long as that would lose something.

import { hasLongRequestUnderWay } from "@renderer/lib/requests/invoke";
import { hasImportDraft } from "@renderer/modules/import";
import { holdsUnsavedWork } from "@renderer/stores/page-dirty-store";
import { runsOwnTask } from "@renderer/stores/task-store";

let isReloading = false;

/** Returns the function that stops the asking. */
export function askBeforeLeaving(): () => void {
  const wouldLose = () => runsOwnTask() || hasLongRequestUnderWay() || holdsUnsavedWork() || hasImportDraft();
  const ask = (event: BeforeUnloadEvent) => {
    if (!isReloading && wouldLose()) event.preventDefault();
  };
  window.addEventListener("beforeunload", ask);
  return () => window.removeEventListener("beforeunload", ask);
}

/** For a reload that must not be refused, because the library under the pages has been exchanged. */
export function reloadWindow(): void {
  isReloading = true;
  window.location.reload();
}
