import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { usePageActive } from "@renderer/stores/active-page-store";
import { refreshPartnerCopy } from "@renderer/stores/remote-store";
import type { PixelSize } from "@shared/types";
import { useEffect, useMemo, useState } from "react";
import type { TargetChoice } from "./rules";

export type Target = ReturnType<typeof useTargetChoice>;

const FIRST_CHOICE: Omit<TargetChoice, "preset"> = {
  storeId: null,
  categoryId: null,
  custom: { width: 800, height: 800 },
};

/** While `isLocked`, the preset stays the one with which editing began. */
export function useTargetChoice(isLocked: boolean) {
  const [choice, setChoice] = useState(FIRST_CHOICE);
  const change = (patch: Partial<typeof FIRST_CHOICE>) => setChoice((current) => ({ ...current, ...patch }));
  const { storeId, categoryId } = choice;
  const lookUp = useMemo(() => {
    if (storeId === null || categoryId === null) return;
    return () => invoke("convert:preset-size", { storeId, categoryId });
  }, [storeId, categoryId]);
  // Asked again on return: a missing size is what sends the user to the settings.
  const mayChange = usePageActive("convert") && !isLocked;
  const { data: preset = null, reload } = useQuery(lookUp, { enabled: mayChange });
  useEffect(() => {
    if (!mayChange) return;
    refreshPartnerCopy();
    return window.api.on("remote:snapshot-refreshed", reload);
  }, [mayChange, reload]);

  return {
    choice: { ...choice, preset },
    setStore: (id: number | null) => change({ storeId: id, categoryId: null }),
    setCategory: (id: number | null) => change({ categoryId: id }),
    setCustom: (size: Partial<PixelSize>) => change({ custom: { ...choice.custom, ...size } }),
  };
}
