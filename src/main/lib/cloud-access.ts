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
