import { invoke } from "@renderer/lib/requests/invoke";
import { isPartnerMachine } from "@renderer/stores/remote-store";
import { toastInfo } from "@renderer/stores/toast-store";
import { errorCode } from "@shared/errors";
import { fileNameOf } from "@shared/filename";
import type { BoardItem, ConvertSession } from "@shared/types";
import { useCallback, useEffect, useRef } from "react";

/** The main process sweeps a session, and the copies of its images, after two hours without a request. */
const RENEW_EVERY_MS = 3 * 60_000;
/**
 * This computer slept for a night, its host was out of reach, or the host has moved its library and with it the
 * previews. The boards are all here still.
 */
const SOURCES_ARE_GONE = ["E_SESSION_NOT_FOUND", "E_REMOTE_PATH_NOT_ALLOWED"];

/**
 * Keeps the session alive, and gives the function that hands over the edited boards before an export. It answers
 * the id of the session that holds them. `stage` copies the session's images again.
 */
export function useSessionSync(session: ConvertSession, stage: () => Promise<string>) {
  const opened = useRef(session);
  const synced = useRef(session.items);
  const renewal = useRef<Promise<unknown>>(undefined);

  const update = useCallback(
    () => invoke("convert:update-session", { sessionId: opened.current.id, items: synced.current }),
    [],
  );

  useEffect(() => {
    // A host can be reached only by an update. An export that still waits in its lane reads the session
    // later, so the update repeats the boards that it was given, never the ones edited since.
    const renew = () =>
      isPartnerMachine() ? update() : invoke("convert:session", { sessionId: opened.current.id });
    const timer = setInterval(() => {
      renewal.current = Promise.allSettled([renewal.current, renew()]).then(() => {});
    }, RENEW_EVERY_MS);
    return () => clearInterval(timer);
  }, [update]);

  return async (items: BoardItem[]): Promise<string> => {
    synced.current = onSourcesOf(opened.current, items, session);
    // A renewal that arrived after this update would bring the older boards back.
    await renewal.current;
    try {
      await update();
    } catch (error) {
      if (!SOURCES_ARE_GONE.includes(errorCode(error))) throw error;
      toastInfo("正在重新准备图片…");
      opened.current = await openAgain(session, await stage());
      synced.current = onSourcesOf(opened.current, items, session);
      await update();
    }
    return opened.current.id;
  };
}

/** With the size that the boards were made for, whatever the category's is by now. */
function openAgain({ storeId, categoryId, target }: ConvertSession, folder: string): Promise<ConvertSession> {
  return invoke("convert:start-session", { folder, storeId, categoryId, customTarget: target });
}

/**
 * Found by content, from which a preview has its name: another picture may bear the file's name by now. A board
 * whose picture is gone keeps its old source, and fails alone. One that was cut out has a source of its own.
 */
function onSourcesOf(next: ConvertSession, items: BoardItem[], first: ConvertSession): BoardItem[] {
  const contentOf = ({ proxyPath }: BoardItem) => fileNameOf(proxyPath);
  const byContent = new Map(
    next.items.map((item) => [contentOf(item), { srcPath: item.srcPath, proxyPath: item.proxyPath }]),
  );
  const byFirstPath = new Map(first.items.map((item) => [item.srcPath, byContent.get(contentOf(item))]));
  return items.map((item) => ({ ...item, ...byFirstPath.get(item.srcPath) }));
}
