export { type CloudAccess, withoutSecrets, wordNetworkError } from "./access";
export { parseAnswer } from "./answer";
export { CloudGivenUpError, FailureLimit, PictureRefusedError, refusal } from "./failure-limit";
export { askCloud, type CloudReply, type CloudRequest, type Fetch, isBusy, waitInTask } from "./request";
