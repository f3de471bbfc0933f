import { invoke } from "@renderer/lib/requests/invoke";
import type { WorkflowDef, WorkflowRun } from "@shared/types";
import { useEffect, useState } from "react";

export type View =
  | { name: "list" }
  | { name: "editor"; workflow?: WorkflowDef }
  | { name: "run"; workflow: WorkflowDef; run?: WorkflowRun };

/** The address is read once: on the way back from a review, the page still shows the run that it left. */
export function useView() {
  const [view, setView] = useState<View>({ name: "list" });
  useEffect(() => {
    viewOfAddress().then(
      (linked) => linked && setView(linked),
      () => {},
    );
  }, []);
  return [view, setView] as const;
}

/** Null when the preset is gone. */
export async function loadRunView(workflowId: string, run?: WorkflowRun): Promise<View | null> {
  const workflow = await invoke("workflow:get", { id: workflowId });
  return workflow && { name: "run", workflow, run };
}

async function viewOfAddress(): Promise<View | null> {
  const query = new URLSearchParams(window.location.hash.split("?")[1]);
  const [runId, workflowId] = [query.get("runId"), query.get("newRun")];
  if (!runId) return workflowId ? loadRunView(workflowId) : null;
  const run = await invoke("workflow:run-status", { runId });
  return run && loadRunView(run.workflowId, run);
}
