import { withoutSecrets } from "@main/lib/cloud-access";
import { errorCode, errorMessage } from "@shared/errors";

export type Fetch = (url: string, init: RequestInit) => Promise<Response>;

export interface Reply {
  status: number;
  text: string;
}

export const ERROR_BODY_CHARS = 300;

/** One request and its whole reply, within a time limit: a silent service must not hold the task lane. */
export async function exchange(
  fetch: Fetch,
  url: string,
  init: RequestInit,
  limitSeconds: number,
): Promise<Reply> {
  const signal = AbortSignal.timeout(limitSeconds * 1000);
  try {
    const response = await fetch(url, { ...init, signal });
    return { status: response.status, text: await response.text() };
  } catch (error) {
    throw signal.aborted ? new Error(`请求超时（${limitSeconds} 秒）`) : error;
  }
}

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
