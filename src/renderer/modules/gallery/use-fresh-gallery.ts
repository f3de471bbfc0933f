import { useActivePageStore } from "@renderer/stores/active-page-store";
import { onHostIsBack } from "@renderer/stores/remote-store";
import { useEffect } from "react";
import { refreshGallery, useGalleryStore } from "./store/gallery-store";

/** Loads the images when the page mounts, and everything again whenever it may have changed elsewhere. */
export function useFreshGallery(): void {
  useEffect(() => {
    void useGalleryStore.getState().loadImages();
    const stops = [
      window.api.on("remote:snapshot-refreshed", refreshGallery),
      onHostIsBack(refreshGallery),
      window.api.on("task:finished", ({ type }) => type === "import" && refreshGallery()),
      // Names and covers are edited in the settings, labels on their own page.
      useActivePageStore.subscribe(({ activeRoute }, previous) => {
        if (activeRoute === "gallery" && previous.activeRoute !== "gallery") void refreshGallery();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
}
