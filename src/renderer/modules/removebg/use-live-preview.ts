import { invoke } from "@renderer/lib/requests/invoke";
import { toastFailure } from "@renderer/stores/toast-store";
import { useEffect, useRef, useState } from "react";
import { type CutoutResult, normalizeTune, type TuneChoice } from "./rules";

export const MODAL_PREVIEW_EDGE = 1080;
const PAUSE_MS = 250;

/** Follows the controls once they have rested. `shown` is the newest answer, and the choice that it shows. */
export function useLivePreview({ srcPath, maskIndex }: CutoutResult, choice: TuneChoice) {
  const [shown, setShown] = useState<{ src: string; choice: TuneChoice }>();
  const [isPending, setPending] = useState(true);
  const lastRequest = useRef(0);

  useEffect(() => {
    // The first preview has no drag to wait out, and is the slow one: it decodes the whole design.
    const pauseMs = lastRequest.current === 0 ? 0 : PAUSE_MS;
    const timer = setTimeout(async () => {
      const request = ++lastRequest.current;
      setPending(true);
      const tune = normalizeTune(choice);
      const src = await invoke("removebg:retune-preview", {
        srcPath,
        maskIndex,
        tune,
        maxEdge: MODAL_PREVIEW_EDGE,
      }).catch((error) => void toastFailure(error));
      // A slow answer must not replace a newer one.
      if (request !== lastRequest.current) return;
      if (src) setShown({ src, choice });
      setPending(false);
    }, pauseMs);
    return () => clearTimeout(timer);
  }, [srcPath, maskIndex, choice]);

  return { shown, isPending };
}
