import { useEffect, useState } from "react";
import { useImportWorkbench } from "../workbench-store";

const GUIDE_DISMISS_KEY = "import.guideDismissed";

type Guide = "first-use" | "structure" | "csv";

export type GuideControls = ReturnType<typeof useGuides>;

/** Which explanation is shown. The first-use guide opens with an empty workbench until it is dismissed. */
export function useGuides() {
  const [shown, setShown] = useState<Guide | null>(null);
  const open = useImportWorkbench((state) => state.open);
  useEffect(() => {
    const isEmpty = useImportWorkbench.getState().draftCount === 0;
    setShown(open && isEmpty && !localStorage.getItem(GUIDE_DISMISS_KEY) ? "first-use" : null);
  }, [open]);

  return {
    shown,
    show: (guide: Guide) => setShown(guide),
    close: () => setShown(null),
    dismissForGood: () => localStorage.setItem(GUIDE_DISMISS_KEY, "1"),
  };
}
