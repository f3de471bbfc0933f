import type { AppModuleDefinition } from "@shared/module";
import { compressModule } from "./compress";
import { convertModule } from "./convert";
import { dedupeModule } from "./dedupe";
import { galleryModule } from "./gallery";
import { homeModule } from "./home";
import { importModule } from "./import";
import { infringementModule } from "./infringement";
import { labelsModule } from "./labels";
import { moduleRegistry } from "./registry";
import { removeBgModule } from "./removebg";
import { superResModule } from "./superres";
import { workflowModule } from "./workflow";

/**
 * The first is the page of an empty or unknown address, and inside a group the sidebar keeps this order.
 * It follows a seller's work: home, dedupe, infringement, convert, removebg, superres, compress, gallery,
 * labels, import.
 */
const MODULES: AppModuleDefinition[] = [
  homeModule,
  dedupeModule,
  infringementModule,
  convertModule,
  removeBgModule,
  superResModule,
  compressModule,
  galleryModule,
  labelsModule,
  importModule,
  // Not released yet: elsewhere its address shows the first page.
  ...(import.meta.env.MODE === "development" ? [workflowModule] : []),
];

for (const definition of MODULES) moduleRegistry.register(definition);
