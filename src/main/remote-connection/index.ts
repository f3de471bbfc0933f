export { stopRemoteHealthCheck } from "./connection";
export { forwardLibraryFile, placeInHostLibrary } from "./host-files";
export { registerRemoteIpc } from "./ipc";
export { recallHostCopy } from "./library-data";
export { closeRemoteConnection, initRemoteConnection } from "./start-up";
