import { invoke } from "@renderer/lib/requests/invoke";
import { usePageActive } from "@renderer/stores/active-page-store";
import type { PixelSize } from "@shared/types";
import { useEffect, useState } from "react";
import type { TargetChoice } from "./rules";

export type Target = ReturnType<typeof useTargetChoice>;

const FIRST_CHOICE: TargetChoice = {
  storeId: null,
  categoryId: null,
  preset: null,
  custom: { width: 800, height: 800 },
};

/** While `isLocked`, the preset stays the one with which editing began. */
export function useTargetChoice(isLocked: boolean) {
  const [choice, setChoice] = useState(FIRST_CHOICE);
  const change = (patch: Partial<TargetChoice>) => setChoice((current) => ({ ...current, ...patch }));
  const { storeId, categoryId } = choice;

  // Asked again on return: a missing size is what sends the user to the settings.
  const isActive = usePageActive("convert");
  useEffect(() => {
    if (storeId === null || categoryId === null || isLocked || !isActive) return;
    let isCurrent = true;
    invoke("convert:preset-size", { storeId, categoryId }).then(
      (preset) => isCurrent && setChoice((current) => ({ ...current, preset })),
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [storeId, categoryId, isLocked, isActive]);

  return {
    choice,
    setStore: (id: number | null) => change({ storeId: id, categoryId: null, preset: null }),
    setCategory: (id: number | null) => change({ categoryId: id, preset: null }),
    setCustom: (size: Partial<PixelSize>) => change({ custom: { ...choice.custom, ...size } }),
  };
}
