/*
 * Compares the SHA-256 of a model file with the expected digest and, when they differ, logs both
 * in full and throws an error with their first 12 characters.
 */
import { hashService } from "@main/services/hash";
import { logInfo, logWarn } from "@main/services/logger";
import { CLIP_MODEL_SHA256 } from "@shared/constants";
import { modelError } from "./rules";

/** An empty expected digest means no check. */
export async function verifyChecksum(path: string, expected: string = CLIP_MODEL_SHA256): Promise<void> {
  if (!expected) {
    logInfo("MAIN", "[model-source] CLIP_MODEL_SHA256 尚未填入，跳过校验和验证");
    return;
  }
  const actual = await sha256File(path);
  // Only the expected side is lowered, so the hash service has to give lower-case hex.
  if (actual === expected.toLowerCase()) return;

  logWarn(
    "MAIN",
    `[model-source] 模型校验和不匹配 path=${path} 期望=${expected.toLowerCase()} 实际=${actual}`,
  );
  throw modelError(`模型校验和不匹配（期望 ${expected.slice(0, 12)}…，实际 ${actual.slice(0, 12)}…）`);
}

function sha256File(path: string): Promise<string> {
  return hashService.sha256(path);
}
