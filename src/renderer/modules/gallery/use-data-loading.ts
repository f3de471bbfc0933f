// The lists behind the cards, the breadcrumb and the filter bar.

import { usePlace } from "@renderer/components/structure";
import { useAnswer } from "@renderer/lib/hooks/use-answer";
import { invoke } from "@renderer/lib/requests/invoke";
import { useGalleryStore } from "./store/gallery-store";

export type GalleryData = ReturnType<typeof useGalleryDataLoading>;

export function useGalleryDataLoading() {
  const nav = useGalleryStore((state) => state.nav);
  const version = useGalleryStore((state) => state.version);
  const { levels, place } = usePlace(nav, version, useGalleryStore.getState().setNav);
  const labels = useAnswer(listLabels, version).data ?? [];
  return { levels, labels, place };
}

const listLabels = () => invoke("labels:list");
