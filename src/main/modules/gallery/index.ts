// `registerGalleryIpc` is imported from "./ipc": the demo library needs the import, which needs this file.

export { coverService } from "./cover-service";
export type { ImageBasic } from "./image-list-repo";
export { galleryRepository } from "./repository";
