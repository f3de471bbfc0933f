/*
 * Asks over the given channel what a model can do at present and keeps the last answer in state.
 * While the convert page is active it asks at once and again on each settings change. A caller can
 * also await `refresh` and use its answer directly, without waiting for a redraw.
 */
import { invoke } from "@renderer/lib/requests/invoke";
import { usePageActive } from "@renderer/stores/active-page-store";
import type { IpcData } from "@shared/ipc";
import { useCallback, useEffect, useState } from "react";

type CapabilityChannel = "removebg:capability" | "segment:capability";

/** Asked whenever the page is shown or a setting changes: the model is downloaded on another page. */
export function useModelCapability(channel: CapabilityChannel) {
  const [capability, setCapability] = useState<IpcData<CapabilityChannel>>();
  const refresh = useCallback(async () => {
    const answer = await invoke(channel);
    setCapability(answer);
    return answer;
  }, [channel]);

  const isActive = usePageActive("convert");
  useEffect(() => {
    if (!isActive) return;
    // A failure here leaves the last answer in place, while a caller of `refresh` gets the
    // rejection.
    const refreshQuietly = () => void refresh().catch(() => {});
    refreshQuietly();
    return window.api.on("settings:changed", refreshQuietly);
  }, [isActive, refresh]);

  return { capability, refresh };
}
