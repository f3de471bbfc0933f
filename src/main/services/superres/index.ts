export { staysBelow } from "./input-limits";
export { SuperResService, superResService } from "./service";
