import { invoke } from "@renderer/lib/requests/invoke";
import { toastError } from "@renderer/stores/toast-store";
import { FEEDBACK_URL, MANUAL_URL, RISK_PACKAGE_GUIDE_URL } from "@shared/constants";
import { errorMessage } from "@shared/errors";

/** Addresses that the browser is being asked to open; a double click must not open two tabs. */
const opening = new Set<string>();

export function openManual(): Promise<void> {
  return openInBrowser(MANUAL_URL, "打开使用手册失败");
}

export function openRiskPackageGuide(): Promise<void> {
  return openInBrowser(RISK_PACKAGE_GUIDE_URL, "打开使用手册失败");
}

export function openFeedback(): Promise<void> {
  const url = `${FEEDBACK_URL}?v=${encodeURIComponent(__APP_VERSION__)}&p=${platformWord()}`;
  return openInBrowser(url, "打开问题反馈页面失败");
}

export function openDownload(url: string): void {
  invoke("updater:open-download", { url }).catch((error) =>
    toastError(`打开下载链接失败：${errorMessage(error)}`),
  );
}

function platformWord(): string {
  if (/mac/i.test(navigator.platform)) return "Mac";
  return /win/i.test(navigator.platform) ? "Windows" : "Other";
}

export async function openInBrowser(url: string, failureLabel: string): Promise<void> {
  if (opening.has(url)) return;
  opening.add(url);
  try {
    await invoke("app:open-external", { url });
  } catch (error) {
    toastError(`${failureLabel}：${errorMessage(error)}`);
  } finally {
    opening.delete(url);
  }
}
