/*
 * Describes the workflow page to the application and exports the run row and the run query for use
 * outside this folder.
 */
import type { AppModuleDefinition } from "@shared/module";

export { RunRow } from "./run-row";
export { useRuns } from "./use-runs";

export const workflowModule: AppModuleDefinition = {
  id: "workflow",
  title: "工作流",
  icon: "workflow",
  route: "/workflow",
  navHidden: true,
  awaits: [],
  follows: [],
  requires: [],
  // Imported on demand, apart from the two exports above.
  component: async () => ({ default: (await import("./workflow-page")).WorkflowPage }),
};
