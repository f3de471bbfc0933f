/*
 * Describes the image compression page to the app, and imports its code when `component` is
 * called, with the named export passed on as the default.
 */
import type { AppModuleDefinition } from "@shared/module";

export const compressModule: AppModuleDefinition = {
  id: "compress",
  title: "图片压缩",
  icon: "compress",
  route: "/compress",
  navGroup: "edit",
  awaits: ["compress"],
  follows: [],
  requires: [],
  component: async () => ({ default: (await import("./compress-page")).CompressPage }),
};
