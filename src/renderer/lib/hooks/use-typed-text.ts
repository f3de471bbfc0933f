import { useState } from "react";

/**
 * For a field whose text is worked out from a stored value: what is typed stays until the field is left.
 * Rewritten at each key, "35.4" would turn into "35", and the next digit would make it "353".
 */
export function useTypedText(stored: string, onChange: (text: string) => void) {
  const [typed, setTyped] = useState<string>();
  return {
    value: typed ?? stored,
    onChange(text: string) {
      setTyped(text);
      onChange(text);
    },
    onBlur: () => setTyped(undefined),
  };
}
