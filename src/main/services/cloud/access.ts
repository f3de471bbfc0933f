import { logWarn } from "@main/services/logger";
import { errorMessage } from "@shared/errors";

export interface CloudAccess {
  apiKey: string;
  apiSecret: string;
  endpoint: string;
}

/** Errors are logged and shown. A service may quote the key, and `fetch` quotes a header or address it refuses. */
export function withoutSecrets(text: string, { apiKey, apiSecret, endpoint }: CloudAccess): string {
  const password = URL.canParse(endpoint) ? new URL(endpoint).password : "";
  return [apiKey, apiSecret, password]
    .filter(Boolean)
    .reduce((rest, secret) => rest.replaceAll(secret, "***"), text);
}

/** `fetch` itself says only "fetch failed". Any other error stays as it is. */
export function wordNetworkError(error: unknown, service: string): unknown {
  const cause = error instanceof TypeError && error.cause;
  if (!cause) return error;
  logWarn("MAIN", `[cloud] 连不上${service}: ${errorMessage(cause)}`);
  return new Error(`连不上${service}，请检查网络和服务地址后重试`);
}
