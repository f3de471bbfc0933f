import { useCallback, useState } from "react";

/**
 * A choice that outlives the window, kept as text in local storage. `parse` gets whatever is stored, null
 * for nothing, and answers a usable value.
 */
export function useStoredPreference<Value>(
  key: string,
  parse: (stored: string | null) => Value,
  format: (value: Value) => string = String,
): [Value, (value: Value) => void] {
  const [value, setValue] = useState(() => parse(localStorage.getItem(key)));
  const store = useCallback(
    (next: Value) => {
      setValue(next);
      try {
        localStorage.setItem(key, format(next));
      } catch {
        // With the storage full, the choice still holds for as long as the page does.
      }
    },
    [key, format],
  );
  return [value, store];
}

const formatFlag = (flag: boolean) => (flag ? "1" : "0");

export function useStoredFlag(key: string, initial = false) {
  return useStoredPreference(key, (stored) => (stored === null ? initial : stored === "1"), formatFlag);
}
