export {
  connectionState,
  getRemoteLibraryRoot,
  isRemoteConnected,
  type RemoteConnection,
  status,
} from "./connection";
export { assertLocalLibrary, assertNotPartner, holdsHostCopy } from "./guard";
export { uploadedOriginals } from "./uploaded-originals";
