export { registerPlacementsIpc } from "./ipc";
export { placementRepository } from "./repository";
