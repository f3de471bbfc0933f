export { applyServerModeSettings, getServerStatus, stopServer } from "./lifecycle";
