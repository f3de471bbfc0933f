import { invoke } from "@renderer/lib/requests/invoke";
import { usePageWork } from "@renderer/stores/page-dirty-store";
import { toastError, toastSuccess } from "@renderer/stores/toast-store";
import { errorMessage } from "@shared/errors";
import type { ConvertSession } from "@shared/types";
import { useEffect, useState } from "react";
import { loadedMessage, skippedAtLoading, type TargetChoice } from "./rules";
import type { Sources } from "./use-sources";

export function useSession() {
  const [session, setSession] = useState<ConvertSession | null>(null);
  const [starting, setStarting] = useState(false);
  const isUnderWay = starting || session !== null;
  usePageWork("convert", isUnderWay);

  useEffect(() => {
    if (!session) return;
    // What is not dropped now, the main process sweeps up later.
    return () => void invoke("convert:cleanup", { sessionId: session.id }).catch(() => {});
  }, [session]);

  async function start({ storeId, categoryId, custom }: TargetChoice, sources: Sources): Promise<void> {
    setStarting(true);
    try {
      const folder = await sources.stage();
      const customTarget = storeId === null ? custom : undefined;
      const opened = await invoke("convert:start-session", { folder, storeId, categoryId, customTarget });
      setSession(opened);
      sources.setSkipped(skippedAtLoading(opened));
      toastSuccess(loadedMessage(opened));
    } catch (error) {
      toastError(errorMessage(error) || "启动会话失败");
    } finally {
      setStarting(false);
    }
  }

  return { session, starting, isUnderWay, start, exit: () => setSession(null) };
}
