import { invoke } from "@renderer/lib/requests/invoke";
import { usePageActive } from "@renderer/stores/active-page-store";
import type { ImageListItem, InfringementBadgeInfo } from "@shared/types";
import { useEffect, useState } from "react";

const SETTLE_MS = 300;

/** The latest self-check of each picture, by content hash. A failure is silent: the badges are an extra. */
export function useBadges(items: ImageListItem[]): Record<string, InfringementBadgeInfo> {
  const [badges, setBadges] = useState({});
  const hashes = items.map(({ fileHash }) => fileHash).join();
  // Checks and reviews are made on another page.
  const isActive = usePageActive("gallery");

  useEffect(() => {
    const shas = [...new Set(hashes.split(","))].filter(Boolean);
    if (!isActive || shas.length === 0) return;
    let isNewest = true;
    const timer = setTimeout(async () => {
      const answer = await invoke("infringement:badges", { shas }).catch(() => null);
      if (answer && isNewest) setBadges(answer);
    }, SETTLE_MS);
    return () => {
      isNewest = false;
      clearTimeout(timer);
    };
  }, [hashes, isActive]);

  return badges;
}
