export { type CloudAccess, withoutSecrets, wordNetworkError } from "./access";
export { askCloud, type CloudReply, type CloudRequest, type Fetch, waitInTask } from "./request";
