/** Opens the privacy and security pane of the macOS system settings. */
export const MAC_SECURITY_PREFS_URL =
  "x-apple.systempreferences:com.apple.preference.security?Privacy_Security";

export type ExternalUrlPlatform = "darwin" | "win32" | "linux" | (string & {});

/** Whether a link may be handed to the operating system, where other schemes can start any program. */
export function isAllowedExternalUrl(url: string, platform: ExternalUrlPlatform): boolean {
  return /^https?:\/\//i.test(url) || (platform === "darwin" && url === MAC_SECURITY_PREFS_URL);
}
