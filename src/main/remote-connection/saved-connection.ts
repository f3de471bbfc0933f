// The host to which the next start connects.

import { settingsService } from "@main/services/settings";
import type { RemoteConnectParams } from "@shared/api";
import { SETTING_KEYS } from "@shared/constants";

/** Null too when the token can no longer be decrypted. */
export function savedConnection(): RemoteConnectParams | null {
  const baseUrl = settingsService.get(SETTING_KEYS.remoteBaseUrl);
  const token = baseUrl && settingsService.getSecret(SETTING_KEYS.remoteToken);
  return baseUrl && token ? { baseUrl, token } : null;
}

export function saveConnection({ baseUrl, token }: RemoteConnectParams): void {
  settingsService.setSecret(SETTING_KEYS.remoteToken, token);
  settingsService.set(SETTING_KEYS.remoteBaseUrl, baseUrl);
}

export function forgetConnection(): void {
  saveConnection({ baseUrl: "", token: "" });
}
