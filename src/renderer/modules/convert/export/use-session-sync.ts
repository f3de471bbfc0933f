import { invoke } from "@renderer/lib/requests/invoke";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import type { BoardItem, ConvertSession } from "@shared/types";
import { useEffect, useRef } from "react";

/** The main process sweeps a session, and the copies of its images, after two hours without a request. */
const RENEW_EVERY_MS = 3 * 60_000;

/** Keeps the session alive, and gives the function that hands it the edited boards before an export. */
export function useSessionSync({ id: sessionId, items: firstItems }: ConvertSession) {
  const synced = useRef(firstItems);
  const renewal = useRef<Promise<unknown>>(undefined);

  useEffect(() => {
    // A host can be reached only by an update. An export that still waits in its lane reads the session
    // later, so the update repeats the boards that it was given, never the ones edited since.
    const renew = () =>
      isPartnerMachine()
        ? invoke("convert:update-session", { sessionId, items: synced.current })
        : invoke("convert:session", { sessionId });
    const timer = setInterval(() => {
      renewal.current = Promise.allSettled([renewal.current, renew()]).then(() => {});
    }, RENEW_EVERY_MS);
    return () => clearInterval(timer);
  }, [sessionId]);

  return async (items: BoardItem[]): Promise<void> => {
    synced.current = items;
    // A renewal that arrived after this update would bring the older boards back.
    await renewal.current;
    await invoke("convert:update-session", { sessionId, items });
  };
}
