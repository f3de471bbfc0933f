export { cutoutFormat } from "./compose";
export { writeMaskCache } from "./mask-cache";
export { RemoveBgService, removeBgService, STALE_MASK_MESSAGE } from "./service";
