/*
 * Finds the adapter that runs a workflow node by its module id. The Record type makes the compiler
 * ask for an entry for each id.
 */
import type { WorkflowModuleId } from "@shared/types";
import type { NodeAdapter } from "./adapter";
import { convertAdapter } from "./convert";
import { dedupeAdapter } from "./dedupe";
import { importAdapter } from "./import";
import { infringementAdapter } from "./infringement";
import { compressAdapter, removebgAdapter, superresAdapter } from "./tools";

export type { NodeContext } from "./adapter";

const ADAPTERS: Record<WorkflowModuleId, NodeAdapter> = {
  dedupe: dedupeAdapter,
  infringement: infringementAdapter,
  convert: convertAdapter,
  removebg: removebgAdapter,
  superres: superresAdapter,
  compress: compressAdapter,
  import: importAdapter,
};

/** A stored preset may name a module that this version does not have. */
export function getAdapter(moduleId: WorkflowModuleId): NodeAdapter | undefined {
  // A plain lookup would also find inherited names such as "toString" and return something that is
  // no adapter.
  return Object.hasOwn(ADAPTERS, moduleId) ? ADAPTERS[moduleId] : undefined;
}
