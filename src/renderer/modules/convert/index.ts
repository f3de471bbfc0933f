/*
 * Describes the convert page to the app, and imports its component only when `component` is
 * called.
 */
import type { AppModuleDefinition } from "@shared/module";

export const convertModule: AppModuleDefinition = {
  id: "convert",
  title: "裁剪与尺寸",
  icon: "convert",
  route: "/convert",
  navGroup: "edit",
  awaits: ["export"],
  follows: ["export"],
  requires: [],
  component: async () => ({ default: (await import("./convert-page")).ConvertPage }),
};
