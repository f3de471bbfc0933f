export { applyServerModeSettings, getServerStatus, servedPort, stopServer } from "./lifecycle";
export { reopenReviews, stampOpenReviews } from "./open-reviews";
