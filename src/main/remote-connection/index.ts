export { getRemoteLibraryRoot } from "./connection";
export { assertLocalLibrary } from "./guard";
export { registerRemoteIpc } from "./ipc";
