export {
  connectionState,
  getRemoteLibraryRoot,
  isRemoteConnected,
  type RemoteConnection,
  status,
} from "./connection";
export { assertLocalLibrary } from "./guard";
