export { applyServerModeSettings, getServerStatus, servedPort, stopServer } from "./lifecycle";
export { reopenWork, stampOpenWork } from "./open-work";
