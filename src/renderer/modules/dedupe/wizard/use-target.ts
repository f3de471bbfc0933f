import { libraryKey, useRemoteStore } from "@renderer/stores/remote-store";
import { useState } from "react";

const LS_STORE_KEY = "dedupe.lastStoreId";
const LS_CATEGORY_KEY = "dedupe.lastCategoryId";

export interface Target {
  storeId: number | null;
  categoryId: number | null;
}

/** The store and category against which the archive is compared; at first those of the last comparison. */
export function useTarget() {
  return useState<Target>(() => ({ storeId: storedId(LS_STORE_KEY), categoryId: storedId(LS_CATEGORY_KEY) }));
}

export function rememberTarget(storeId: number, categoryId: number): void {
  localStorage.setItem(keyHere(LS_STORE_KEY), String(storeId));
  localStorage.setItem(keyHere(LS_CATEGORY_KEY), String(categoryId));
}

function storedId(key: string): number | null {
  const id = Number(localStorage.getItem(keyHere(key)));
  return id > 0 ? id : null;
}

/** A host's shops have ids of their own. */
function keyHere(key: string): string {
  const library = libraryKey(useRemoteStore.getState());
  return library === "local" ? key : `${key} ${library}`;
}
