export { coverService } from "./cover-service";
export type { ImageBasic } from "./image-list-repo";
export { registerGalleryIpc, write as writeToCatalogue } from "./ipc";
export { galleryRepository } from "./repository";
