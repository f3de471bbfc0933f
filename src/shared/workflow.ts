import type { WorkflowRun } from "@shared/types";

/** What a node reads: the folder of the last node before it that is done, else the source. */
export function inputDirOf({ nodeStates, sourceDir }: WorkflowRun, position: number): string {
  const before = nodeStates.slice(0, position);
  return before.findLast(({ status, outputDir }) => status === "done" && outputDir)?.outputDir ?? sourceDir;
}
