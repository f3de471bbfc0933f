import type { AppModuleDefinition } from "@shared/module";

export const removeBgModule: AppModuleDefinition = {
  id: "removebg",
  title: "一键抠图",
  icon: "removebg",
  route: "/removebg",
  navGroup: "edit",
  awaits: ["removebg"],
  follows: [],
  requires: [],
  component: async () => ({ default: (await import("./removebg-page")).RemoveBgPage }),
};
