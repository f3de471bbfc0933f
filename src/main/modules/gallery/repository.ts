// The catalogue as the rest of the main process sees it, as `galleryRepository`. Each subject has a file of plain
// functions; two of the same name would be an error of the compiler.

export * from "./changes/deletion";
export * from "./changes/metadata-repo";
export * from "./changes/replacement";
export * from "./export/export";
export { thumbCtx, thumbPathFor } from "./image-paths";
export * from "./labels/label-link-repo";
export * from "./labels/label-repo";
export * from "./listing/detail";
export * from "./listing/image-list-repo";
export * from "./listing/image-search";
export * from "./structure/category-repo";
export * from "./structure/cover-repo";
export * from "./structure/group-repo";
export * from "./structure/prompt-repo";
export { getSize } from "./structure/size-preset-repo";
export * from "./structure/store-repo";
export * from "./structure/structure-removal-repo";
