import { LayerContext, useNewLayer } from "@renderer/lib/keyboard/layers";
import { type Shortcuts, useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import type { ReactNode } from "react";

interface OwnLayerProps {
  /** The keys of this layer. A component inside it may call `useShortcuts` instead. */
  shortcuts?: Shortcuts;
  children?: ReactNode;
}

/** Keeps the keys from whatever lies below, for as long as it is shown. */
export function OwnLayer({ shortcuts = {}, children }: OwnLayerProps) {
  return (
    <LayerContext value={useNewLayer()}>
      <Keys shortcuts={shortcuts} />
      {children}
    </LayerContext>
  );
}

function Keys({ shortcuts }: { shortcuts: Shortcuts }) {
  useShortcuts(shortcuts);
  return null;
}
