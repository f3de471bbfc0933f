import type { BoardItem } from "@shared/types";
import { useMemo, useState } from "react";
import type { Tools } from "../use-tools";
import type { Boards } from "./use-boards";

export type Background = ReturnType<typeof useBackground>;

interface Trial {
  bgColor: string;
  /** The click that closes the picker may select another board before the picker reports its end. */
  ids: ReadonlySet<string>;
}

/** The boards' colour. While the picker is open it is only shown, so that cancelling leaves no trace. */
export function useBackground({ items, selected, actions }: Boards, { remembered, remember }: Tools) {
  const [trial, setTrial] = useState<Trial | null>(null);

  function paint(choice: Trial): void {
    remember({ toolbarBg: choice.bgColor });
    actions.commit((item) => painted(item, choice));
    setTrial(null);
  }

  return {
    color: trial?.bgColor ?? remembered.toolbarBg,
    shownItems: useMemo(() => (trial ? items.map((item) => painted(item, trial)) : items), [items, trial]),
    /** A picker that is cancelled goes back to the colour with which it opened, and says no more. */
    tryOut: (bgColor: string) =>
      setTrial(bgColor === remembered.toolbarBg ? null : { bgColor, ids: selected }),
    accept: () => trial && paint(trial),
    paintSelected: () => paint({ bgColor: remembered.toolbarBg, ids: selected }),
    clearSelected: () =>
      actions.withSelected((item) => (item.bgColor ? { ...item, bgColor: undefined } : item), "bg-clear"),
  };
}

function painted(item: BoardItem, { bgColor, ids }: Trial): BoardItem {
  return ids.has(item.id) && item.bgColor !== bgColor ? { ...item, bgColor } : item;
}
