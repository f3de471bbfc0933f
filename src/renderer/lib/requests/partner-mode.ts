// What the window does when this machine connects to a host, loses it or leaves it.

import { hasUnsavedWork } from "@renderer/lib/navigation/keep-alive";
import { reloadWindow } from "@renderer/lib/navigation/leave-question";
import { type Route, systemNavigate, useNavigationStore } from "@renderer/lib/navigation/navigation";
import { isPartnerMachine, remoteHasFeature, useRemoteStore } from "@renderer/stores/remote-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { LAN_FEATURES, type RemoteStatus } from "@shared/api";

const NOTICE_AFTER_RELOAD_KEY = "remote.noticeAfterReload";

/** The host came back while a page held unsaved work. */
let isReloadOwed = false;

/** Returns the function that stops the watching. */
export function watchConnection(): () => void {
  isReloadOwed = false;
  showNoticeFromBeforeReload();
  const stops = [
    useRemoteStore.subscribe(({ status }, previous) => followHost(previous.status, status)),
    useRemoteStore.subscribe(leaveClosedPage),
    useNavigationStore.subscribe(leaveClosedPage),
    useNavigationStore.subscribe(({ route }, previous) => route !== previous.route && reloadIfOwed()),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

const HOST_ONLY_PAGES: Route[] = ["infringement", "labels"];

/** Where a partner machine goes instead of a page that it cannot use; null when it can. */
export function partnerRedirect(route: Route, status: RemoteStatus | null): Route | null {
  if (route === "dedupe" && !remoteHasFeature(LAN_FEATURES.writeDedupe, status)) return "gallery";
  if (HOST_ONLY_PAGES.includes(route) && isPartnerMachine(status)) return "home";
  return null;
}

function leaveClosedPage(): void {
  const target = partnerRedirect(useNavigationStore.getState().route, useRemoteStore.getState().status);
  if (target) systemNavigate(target);
}

function followHost(before: RemoteStatus | null, now: RemoteStatus | null): void {
  if (isPartnerMachine(before) && !isPartnerMachine(now)) {
    // The database was exchanged under the pages, so everything that they hold is out of date.
    systemNavigate("gallery");
    reloadWindow();
  } else if (!before && !isPartnerMachine(now) && now?.error) {
    // The window has just been opened, or reloaded as above.
    toastError(now.error);
  } else if (before?.serverInfo && now?.mode === "remote") {
    const hasMoved = before.serverInfo.libraryRoot !== now.serverInfo?.libraryRoot;
    if (before.mode === "disconnected" || hasMoved) resumeWithHost(now);
  }
}

function resumeWithHost({ baseUrl }: RemoteStatus): void {
  const notice = `已重新连接到主机 ${baseUrl ?? ""}`;
  if (hasUnsavedWork()) {
    isReloadOwed = true;
    toastSuccess(notice);
  } else {
    sessionStorage.setItem(NOTICE_AFTER_RELOAD_KEY, notice);
    reloadWindow();
  }
}

/** On a change of page, and not as soon as the work ends: its summary is still to be read. */
function reloadIfOwed(): void {
  const isConnected = useRemoteStore.getState().status?.mode === "remote";
  if (isReloadOwed && isConnected && !hasUnsavedWork()) reloadWindow();
}

function showNoticeFromBeforeReload(): void {
  const notice = sessionStorage.getItem(NOTICE_AFTER_RELOAD_KEY);
  sessionStorage.removeItem(NOTICE_AFTER_RELOAD_KEY);
  if (notice) toastSuccess(notice);
}
