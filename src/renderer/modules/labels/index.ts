/*
 * Defines the labels page as an app module, with its route and place in the navigation.
 */
import type { AppModuleDefinition } from "@shared/module";

export const labelsModule: AppModuleDefinition = {
  id: "labels",
  title: "标签管理",
  icon: "labels",
  route: "/labels",
  navGroup: "library",
  awaits: ["ai-label"],
  follows: ["rebuild-vectors", "ai-label"],
  requires: [],
  // Imported on demand, with the named export handed over as `default`.
  component: async () => ({ default: (await import("./labels-page")).LabelsPage }),
};
