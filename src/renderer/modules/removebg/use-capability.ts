import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { invoke } from "@renderer/lib/requests/invoke";
import type { RemoveBgCapability } from "@shared/types";
import { useEffect, useState } from "react";

/** No event announces it, so it is asked for whenever it may have changed. A failure leaves the last answer. */
export function useRemoveBgCapability(): RemoveBgCapability | null {
  const [capability, setCapability] = useState<RemoveBgCapability | null>(null);
  const isVisible = usePageVisible();

  useEffect(() => {
    if (!isVisible) return;
    const ask = () => void invoke("removebg:capability").then(setCapability, () => {});
    ask();
    return window.api.on("settings:changed", ask);
  }, [isVisible]);

  return capability;
}
