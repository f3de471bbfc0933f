export { applyServerModeSettings, getServerStatus, servedPort, stopServer } from "./lifecycle";
