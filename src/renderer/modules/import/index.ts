import type { AppModuleDefinition } from "@shared/module";

export type { GalleryBelow } from "./gallery-below";
export { ImportFab } from "./import-fab";
export { ImportSummaryView, ImportWorkbench } from "./lazy-views";
export { hasImportDraft, useImportWorkbench } from "./workbench-store";

/** The workbench is a layer of the gallery page. This entry keeps its old address alive, which leads there. */
export const importModule: AppModuleDefinition = {
  id: "import",
  title: "入库",
  icon: "import",
  route: "/import",
  navHidden: true,
  awaits: [],
  follows: [],
  requires: [],
  component: async () => ({ default: () => null }),
};
