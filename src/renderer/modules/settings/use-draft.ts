import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { useEffect } from "react";
import { create } from "zustand";

/** What has been changed and not saved, by owner and field. In memory only: an API key may be among it. */
const useDrafts = create<Record<string, Record<string, unknown> | undefined>>(() => ({}));

/**
 * A field of the form of `owner`, which is a view of the settings or a node of the structure. An unsaved
 * change waits while other views, nodes and pages are shown. The third value tells whether there is one.
 */
export function useDraft<Value>(owner: string, field: string, stored: Value) {
  const draft = useDrafts((drafts) => drafts[owner]?.[field]) as Value | undefined;
  const value = draft === undefined ? stored : draft;
  const isChanged = JSON.stringify(value) !== JSON.stringify(stored);

  // Once it is stored, a later change elsewhere must show, and not be taken back by the next save.
  useEffect(() => {
    if (draft !== undefined && !isChanged) putDraft(owner, field, undefined);
  }, [owner, field, draft, isChanged]);

  function setValue(next: Value | ((now: Value) => Value)): void {
    const held = useDrafts.getState()[owner]?.[field] as Value | undefined;
    const now = held === undefined ? stored : held;
    const chosen = next instanceof Function ? next(now) : next;
    // After a save `stored` may be of the render before it, and would come back as a change.
    if (chosen !== now) putDraft(owner, field, chosen);
  }

  return [value, setValue, isChanged] as const;
}

/** Makes the window ask before it closes, also while another view is shown: the drafts wait there too. */
export function useUnsavedMark(owner: string | undefined, isUnsaved: boolean): void {
  useEffect(() => {
    if (owner) setPageDirty(markOf(owner), isUnsaved);
  }, [owner, isUnsaved]);
}

export function forgetDrafts(owner: string): void {
  useDrafts.setState({ [owner]: undefined });
  setPageDirty(markOf(owner), false);
}

function putDraft(owner: string, field: string, value: unknown): void {
  useDrafts.setState((drafts) => ({ [owner]: { ...drafts[owner], [field]: value } }));
}

function markOf(owner: string): string {
  return `settings:${owner}`;
}
