// The lists behind the cards, the breadcrumb and the filter bar.

import { usePlace } from "@renderer/components/structure";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure } from "@renderer/stores/toast-store";
import { useEffect } from "react";
import { dropMissingLabels, useGalleryStore } from "./store/gallery-store";

export type GalleryData = ReturnType<typeof useGalleryDataLoading>;

/**
 * The store's version is the revision of both requests, so a new one applies to places and labels
 * alike.
 */
export function useGalleryDataLoading() {
  const nav = useGalleryStore((state) => state.nav);
  const version = useGalleryStore((state) => state.version);
  const { levels, place } = usePlace(nav, version, useGalleryStore.getState().setNav);
  const { data: labels } = useQuery(listLabels, { revision: version, onError: toastFailure });
  // Labels are undefined until the list has arrived, and the check keeps that from being taken for
  // an empty list.
  useEffect(() => {
    if (labels) dropMissingLabels(labels);
  }, [labels]);
  return { levels, labels: labels ?? [], place };
}

/**
 * Kept outside the hook, so that every render passes the same function.
 */
const listLabels = () => invoke("labels:list");
