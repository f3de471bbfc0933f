import { createContext, useContext } from "react";

/** The frame provides it around each kept page. What lies outside the pages is always visible. */
export const PageVisibleContext = createContext(true);

/** For a widget that does not know on which page it stands. */
export function usePageVisible(): boolean {
  return useContext(PageVisibleContext);
}
