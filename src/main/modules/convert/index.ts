export { compressPicture, encodePicture, upscalePicture } from "./export/encoding";
export { ConvertExportTask } from "./export/task";
export { registerConvertIpc } from "./ipc";
export { convertService } from "./service";
export { clipTemplateService } from "./templates/service";
