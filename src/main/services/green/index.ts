export { AliyunGreenClient, hasAccessKey, PartialModerationError } from "./client";
export { type CloudModerationResult, cloudToFindings, isHintOf } from "./findings";
