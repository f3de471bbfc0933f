import { useEffect, useState } from "react";

/** What has been changed and not saved, by node key and field. */
const drafts = new Map<string, Record<string, unknown>>();

/** A field of a node's form. An unsaved change waits while other nodes and pages are shown. */
export function useDraft<Value>(key: string, field: string, stored: Value) {
  const [value, setValue] = useState(() => {
    const draft = drafts.get(key)?.[field] as Value | undefined;
    return draft === undefined ? stored : draft;
  });
  const isChanged = JSON.stringify(value) !== JSON.stringify(stored);

  useEffect(() => {
    drafts.set(key, { ...drafts.get(key), [field]: isChanged ? value : undefined });
  }, [key, field, isChanged, value]);

  return [value, setValue] as const;
}

export function forgetDrafts(key: string): void {
  drafts.delete(key);
}
