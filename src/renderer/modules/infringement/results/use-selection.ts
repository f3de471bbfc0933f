import { toggled } from "@renderer/lib/sets";
import type { InfringementResultItem } from "@shared/types";
import { useState } from "react";

export type Selection = ReturnType<typeof useSelection>;

/** By content, so that copies of a design go together. No filter trims it. */
export function useSelection() {
  const [isOn, setOn] = useState(false);
  const [shas, setShas] = useState(new Set<string>());
  const clear = () => setShas(new Set());

  return {
    isOn,
    shas,
    clear,
    switchMode() {
      setOn(!isOn);
      clear();
    },
    toggle: (sha256: string) => setShas((current) => toggled(current, sha256)),
    replace: (items: InfringementResultItem[]) => setShas(new Set(items.map(({ sha256 }) => sha256))),
  };
}
