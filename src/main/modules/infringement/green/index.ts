export { AliyunGreenClient, hasAccessKey, type LocalFile, PartialModerationError } from "./client";
export {
  type CloudModerationResult,
  cloudToFindings,
  isAnswer,
  isHintOf,
  type ServiceAnswers,
  toModerationResult,
} from "./findings";
