export { UnsignedTrustGuide } from "./unsigned-trust-guide";
export { UpdateDialog } from "./update-dialog";
