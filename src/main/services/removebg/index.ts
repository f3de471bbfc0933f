export { cutoutFormat } from "./compose";
export { writeMaskCache } from "./mask-cache";
export { RemoveBgService, removeBgService } from "./service";
