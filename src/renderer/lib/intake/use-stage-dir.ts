import { invoke } from "@renderer/lib/requests/invoke";
import { useCallback, useRef, useState } from "react";

/** The folder into which a page's images were last copied for a task; empty for none. */
export function useStageDir() {
  const [stageDir, setStageDir] = useState("");
  // Two calls in one event handler must see each other's effect before the redraw.
  const current = useRef("");

  /** Forgets the folder and leaves its files, for when items of the list still point into it. */
  const invalidateStageDir = useCallback(() => {
    current.current = "";
    setStageDir("");
  }, []);

  /** Deletes the folder, to which nothing may refer any more, and holds `next` in its place. */
  const releaseStageDir = useCallback((next = "") => {
    const dir = current.current;
    current.current = next;
    setStageDir(next);
    // What cannot be deleted now, the main process sweeps up later.
    if (dir && dir !== next) invoke("import:cleanup-stage", { dir }).catch(() => {});
  }, []);

  return { stageDir, invalidateStageDir, releaseStageDir };
}
