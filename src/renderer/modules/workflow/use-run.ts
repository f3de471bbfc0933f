import { invoke } from "@renderer/lib/requests/invoke";
import type { WorkflowRun } from "@shared/types";
import { useEffect, useState } from "react";

/** The newest record of the run that is shown, and the means to show one. */
export function useRun(initial?: WorkflowRun) {
  const [run, showRun] = useState(initial);
  const runId = run?.id;

  useEffect(() => {
    if (!runId) return;
    let awaitsAnswer = true;
    const unsubscribe = window.api.on("workflow:run-updated", (updated) => {
      if (updated.id !== runId) return;
      awaitsAnswer = false;
      showRun(updated);
    });
    // The record in hand is older than the subscription, and a run that has ended since says nothing more.
    invoke("workflow:run-status", { runId }).then(
      (stored) => stored && awaitsAnswer && showRun(stored),
      () => {},
    );
    return () => {
      awaitsAnswer = false;
      unsubscribe();
    };
  }, [runId]);

  return [run, showRun] as const;
}
