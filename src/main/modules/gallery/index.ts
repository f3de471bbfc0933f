export { shownRoot } from "./image-paths";
export { registerGalleryIpc } from "./ipc";
export type { ImageBasic } from "./listing/image-list-repo";
export * as galleryRepository from "./repository";
export { coverService } from "./structure/cover-service";
