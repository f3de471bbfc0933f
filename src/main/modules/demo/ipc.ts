import { ipcHandle } from "@main/ipc";
import { writeToCatalogue } from "@main/modules/gallery";
import { seedDemoLibrary } from "./seed";

export function registerDemoIpc(): void {
  ipcHandle("gallery:seed-demo", () => writeToCatalogue(seedDemoLibrary));
}
