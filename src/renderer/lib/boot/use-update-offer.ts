/*
 * Listens for a found update and turns it into an offer with three ways to answer. Closing lasts
 * only for this page, while ignoring a version or postponing is noted in local storage and checked
 * when the next offer arrives.
 */
import type { IpcEventMap } from "@shared/ipc";
import { useEffect, useState } from "react";

type UpdateOffer = IpcEventMap["updater:found"];

const IGNORED_VERSION_KEY = "updater.ignoredVersion";
const NEXT_REMIND_AT_KEY = "updater.nextRemindAt";
const REMIND_AFTER_MS = 24 * 60 * 60 * 1000;

/** The newer version that the check at start has found, until the user has answered. Null without one. */
export function useUpdateOffer() {
  const [offer, setOffer] = useState<UpdateOffer | null>(null);

  // What `on` returns becomes the effect's cleanup.
  useEffect(() => window.api.on("updater:found", (found) => isWelcome(found) && setOffer(found)), []);

  if (!offer) return null;
  const closeAndNote = (key: string, value: string) => {
    setOffer(null);
    localStorage.setItem(key, value);
  };
  return {
    ...offer,
    onClose: () => setOffer(null),
    onIgnoreThisVersion: () => closeAndNote(IGNORED_VERSION_KEY, offer.version),
    onRemindLater: () => closeAndNote(NEXT_REMIND_AT_KEY, String(Date.now() + REMIND_AFTER_MS)),
  };
}

function isWelcome({ hasUpdate, version }: UpdateOffer): boolean {
  // With nothing stored, `Number(null)` is 0, so the offer counts as not postponed.
  const isPostponed = Date.now() < Number(localStorage.getItem(NEXT_REMIND_AT_KEY));
  return hasUpdate && !isPostponed && version !== localStorage.getItem(IGNORED_VERSION_KEY);
}
