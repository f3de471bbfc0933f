import { LayerContext, useNewLayer } from "@renderer/lib/keyboard/layers";
import type { ReactNode } from "react";

/** Keeps the keys from whatever lies below, for as long as it is shown. */
export function OwnLayer({ children }: { children: ReactNode }) {
  return <LayerContext value={useNewLayer()}>{children}</LayerContext>;
}
