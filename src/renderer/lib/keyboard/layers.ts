// Dialogs, drawers, popovers and full-window views lie in layers over the page. Only the topmost has the keyboard.

import { createContext, useContext, useLayoutEffect, useMemo } from "react";

export interface Layer {
  depth: number;
}

const PAGE_LAYER: Layer = { depth: 0 };

export const LayerContext = createContext(PAGE_LAYER);

const openLayers = new Set<Layer>();

/** A layer above the caller's own, open for as long as the caller is shown. */
export function useNewLayer(): Layer {
  const below = useContext(LayerContext);
  const layer = useMemo(() => ({ depth: below.depth + 1 }), [below]);
  useLayoutEffect(() => {
    openLayers.add(layer);
    return () => void openLayers.delete(layer);
  }, [layer]);
  return layer;
}

/** The order of opening alone would not do: when a page returns, inner layers open before outer ones. */
export function topLayer(): Layer {
  return [...openLayers].reduce((top, layer) => (layer.depth >= top.depth ? layer : top), PAGE_LAYER);
}
