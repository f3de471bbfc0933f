import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import type { IpcData } from "@shared/ipc";
import { useCallback, useEffect, useState } from "react";
import { invoke } from "./invoke";

type CapabilityChannel = "removebg:capability" | "segment:capability";

/** No event announces it, so it is asked whenever the page is shown or a setting changes. */
export function useModelCapability<Channel extends CapabilityChannel>(channel: Channel) {
  const [capability, setCapability] = useState<IpcData<Channel>>();
  const refresh = useCallback(async () => {
    const answer = await invoke(channel);
    setCapability(answer);
    return answer;
  }, [channel]);

  const isVisible = usePageVisible();
  useEffect(() => {
    if (!isVisible) return;
    const refreshQuietly = () => void refresh().catch(() => {});
    refreshQuietly();
    return window.api.on("settings:changed", refreshQuietly);
  }, [isVisible, refresh]);

  return { capability, refresh };
}
