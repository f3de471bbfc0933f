export {
  connectionState,
  getRemoteLibraryRoot,
  isRemoteConnected,
  type RemoteConnection,
  status,
} from "./connection";
export { assertLocalLibrary, assertNotPartner, assertOwnRecords, holdsHostCopy } from "./guard";
export { uploadedOriginals } from "./uploaded-originals";
