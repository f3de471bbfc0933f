/*
 * Lets a page ask for the sample library, seeded through `writeToLibrary`.
 */
import { ipcHandle } from "@main/ipc";
import { writeToLibrary } from "@main/services/task";
import { seedDemoLibrary } from "./seed";

export function registerDemoIpc(): void {
  ipcHandle("gallery:seed-demo", () => writeToLibrary(seedDemoLibrary));
}
