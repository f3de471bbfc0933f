import { useEffect, useState } from "react";

/** What has been changed and not saved, by owner and field. In memory only: an API key may be among it. */
const drafts = new Map<string, Record<string, unknown>>();

/**
 * A field of the form of `owner`, which is a view of the settings or a node of the structure. An unsaved
 * change waits while other views, nodes and pages are shown. The third value tells whether there is one.
 */
export function useDraft<Value>(owner: string, field: string, stored: Value) {
  const [value, setValue] = useState(() => {
    const draft = drafts.get(owner)?.[field] as Value | undefined;
    return draft === undefined ? stored : draft;
  });
  const isChanged = JSON.stringify(value) !== JSON.stringify(stored);

  useEffect(() => {
    drafts.set(owner, { ...drafts.get(owner), [field]: isChanged ? value : undefined });
  }, [owner, field, isChanged, value]);

  return [value, setValue, isChanged] as const;
}

export function forgetDrafts(owner: string): void {
  drafts.delete(owner);
}
