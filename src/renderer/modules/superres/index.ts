/*
 * Describes the upscaling page to the application: its route, its navigation group and how its
 * code is loaded.
 */
import type { AppModuleDefinition } from "@shared/module";

export const superResModule: AppModuleDefinition = {
  id: "superres",
  title: "高清放大",
  icon: "superres",
  route: "/superres",
  navGroup: "edit",
  awaits: ["superres"],
  follows: [],
  requires: [],
  // Imported on demand, with the named export handed over as `default`.
  component: async () => ({ default: (await import("./superres-page")).SuperResPage }),
};
