import { type PickerValue, usePlace } from "@renderer/components/structure";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { useEffect, useRef } from "react";
import type { GalleryBelow, MissingLevel } from "../gallery-below";
import { hasImportDraft, useImportWorkbench } from "../workbench-store";
import { isComplete } from "./rules";
import type { Submission } from "./use-submission";

/** An opening takes the gallery's place, unless the user has chosen a target or a waiting draft has a whole one. */
export function useTarget(gallery: GalleryBelow, open: boolean, step: Submission["step"]) {
  const value = useImportWorkbench((state) => state.picker);
  const { setPicker } = useImportWorkbench.getState();
  const isPristine = useRef(true);
  useEffect(() => {
    const isSettled = hasImportDraft() && isComplete(useImportWorkbench.getState().picker);
    if (open && isPristine.current && !isSettled) setPicker(gallery.place());
  }, [gallery, open, setPicker]);

  // Groups are renamed and deleted in the settings or on the host, and created in the picker.
  const isShown = usePageVisible() && open;
  const { levels, place } = usePlace(value, `${isShown} ${step} ${value.groupId}`, setPicker);

  return {
    value,
    place,
    /** The level of which there is nothing to choose. */
    missing: missingLevel(levels, value),
    choose(chosen: PickerValue) {
      isPristine.current = false;
      setPicker(chosen);
    },
    reset() {
      isPristine.current = true;
    },
  };
}

function missingLevel(
  { store, category }: ReturnType<typeof usePlace>["levels"],
  { storeId }: PickerValue,
): MissingLevel | null {
  if (store.data?.length === 0) return "store";
  return storeId !== null && category.data?.length === 0 ? "category" : null;
}
