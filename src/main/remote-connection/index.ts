export { closeRemoteConnection, stopRemoteHealthCheck } from "./connection";
export { forwardLibraryFile, placeInHostLibrary } from "./host-files";
export { registerRemoteIpc } from "./ipc";
export { recallHostCopy } from "./library-data";
export { initRemoteConnection } from "./start-up";
