/*
 * Registers the self-check page with the app shell; the page's code is loaded on demand.
 */
import type { AppModuleDefinition } from "@shared/module";

export const infringementModule: AppModuleDefinition = {
  id: "infringement",
  title: "侵权自检",
  icon: "infringement",
  route: "/infringement",
  navGroup: "cleanup",
  awaits: ["infringement", "risk-import"],
  follows: [],
  requires: [],
  // The loader must give a default export, so the named one is wrapped.
  component: async () => ({ default: (await import("./infringement-page")).InfringementPage }),
};
