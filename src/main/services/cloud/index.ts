export { type CloudAccess, withoutSecrets, wordNetworkError } from "./access";
export { parseAnswer } from "./answer";
export {
  askCloud,
  type CloudReply,
  type CloudRequest,
  CloudSilentError,
  type Fetch,
  isBusy,
  waitInTask,
} from "./request";
