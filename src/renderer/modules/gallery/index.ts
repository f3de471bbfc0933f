export { refreshGallery, useGalleryStore } from "./store/gallery-store";
