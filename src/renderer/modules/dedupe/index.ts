import type { AppModuleDefinition } from "@shared/module";

export const dedupeModule: AppModuleDefinition = {
  id: "dedupe",
  title: "图片去重",
  icon: "dedupe",
  route: "/dedupe",
  navGroup: "cleanup",
  awaits: ["dedupe"],
  follows: ["dedupe"],
  // Without its model the page offers the download, so the entry is never greyed.
  requires: [],
  component: async () => ({ default: (await import("./dedupe-page")).DedupePage }),
};
