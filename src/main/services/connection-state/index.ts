export { getRemoteLibraryRoot, status } from "./connection";
export { assertLocalLibrary } from "./guard";
