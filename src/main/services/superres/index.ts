export { SuperResService, superResService } from "./service";
