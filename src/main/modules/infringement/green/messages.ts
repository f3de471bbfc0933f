import { withoutSecrets } from "@main/services/cloud";
import { errorCode, errorMessage } from "@shared/errors";

export const ERROR_BODY_CHARS = 300;

/** `fetch` says only "fetch failed"; what went wrong is in the cause. */
export function causeOf(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined;
  if (!cause) return errorMessage(error);
  return errorCode(cause) === "E_UNKNOWN" ? errorMessage(cause) : errorCode(cause);
}

/** Hide before cutting a text: the cut could leave the first half of a key. */
export function hideKeys(text: string, apiKey: string, apiSecret: string): string {
  return withoutSecrets(text, { apiKey, apiSecret, endpoint: "" });
}
