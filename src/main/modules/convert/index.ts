export { registerConvertIpc } from "./ipc";
export { convertService } from "./service";
export { clipTemplateService } from "./templates/service";
