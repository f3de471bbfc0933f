import type { AppModuleDefinition } from "@shared/module";

export { refreshGallery, useGalleryStore } from "./store/gallery-store";

export const galleryModule: AppModuleDefinition = {
  id: "gallery",
  title: "归档图库",
  icon: "gallery",
  route: "/gallery",
  navGroup: "library",
  awaits: ["import", "sync", "thumbnails"],
  follows: ["import", "sync"],
  requires: [],
  component: async () => ({ default: (await import("./gallery-page")).GalleryPage }),
};
