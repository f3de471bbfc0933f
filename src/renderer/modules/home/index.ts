/*
 * Describes the module behind /home, whose page is imported only when `component` is called.
 */
import type { AppModuleDefinition } from "@shared/module";

export const homeModule: AppModuleDefinition = {
  id: "home",
  title: "工作台",
  icon: "home",
  route: "/home",
  awaits: [],
  follows: [],
  requires: [],
  component: async () => ({ default: (await import("./workbench-page")).WorkbenchPage }),
};
