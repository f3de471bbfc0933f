// Previews of files outside the library. The main process decodes the whole image for each of them.

import { invoke } from "@renderer/lib/requests/invoke";
import { isPartnerMachine, onHostIsBack } from "@renderer/stores/remote-store";
import { isMissingSourceError } from "@shared/missing-source";
import { useEffect, useState } from "react";

const MAX_RUNNING = 6;

let running = 0;
const waiting: (() => void)[] = [];

/** Runs `job` now, or in its turn when the window already has its fill of thumbnail requests. */
export async function scheduleThumbnail<T>(job: () => Promise<T>): Promise<T> {
  if (running < MAX_RUNNING) running++;
  else await new Promise<void>((start) => waiting.push(start));

  try {
    return await job();
  } finally {
    // The place is handed over rather than freed, so that no newcomer takes it from the queue.
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}

export interface Thumbnail {
  /** A data URI; empty while it loads and after a failure. */
  src: string;
  missing: boolean;
  /** The file is there, but is damaged, locked or no image. */
  unreadable: boolean;
}

const NO_THUMBNAIL: Thumbnail = { src: "", missing: false, unreadable: false };

/** The latest thumbnails of a list whose cards come and go as it scrolls, all of one size. */
export class ThumbnailMemory {
  /** Some 20 MB of data URIs. */
  private static readonly CAPACITY = 1000;
  private readonly thumbnails = new Map<string, Thumbnail>();

  get(path: string): Thumbnail | undefined {
    return this.thumbnails.get(path);
  }

  set(path: string, thumbnail: Thumbnail): void {
    this.thumbnails.set(path, thumbnail);
    const [oldest = path] = this.thumbnails.keys();
    if (this.thumbnails.size > ThumbnailMemory.CAPACITY) this.thumbnails.delete(oldest);
  }

  /** A file that left the list may have changed by the time it is added again. */
  keepOnly(paths: Set<string>): void {
    for (const path of this.thumbnails.keys()) if (!paths.has(path)) this.thumbnails.delete(path);
  }
}

/** Never fails: a failure is a kind of `Thumbnail`. */
export type ThumbnailReader = (path: string, maxEdge?: number) => Promise<Thumbnail>;

/**
 * Asks once for each path: a failure is final, unless a lost host comes back. `read` is for files that need not
 * lie on this machine.
 */
export function useThumbnailSrc(
  path: string | null | undefined,
  maxEdge?: number,
  memory?: ThumbnailMemory,
  read: ThumbnailReader = readThumbnail,
): Thumbnail {
  const [loaded, setLoaded] = useState<{ path: string; maxEdge?: number; thumbnail: Thumbnail }>();

  useEffect(() => {
    if (!path) return;
    let current = true;
    const remembered = memory?.get(path);
    if (remembered) return setLoaded({ path, maxEdge, thumbnail: remembered });

    let hasFailed = false;
    const load = async () => {
      // Scrolling through a long list queues thousands of cards; those on the screen must not wait for them.
      if (!current) return;
      const thumbnail = await read(path, maxEdge);
      if (!current) return;
      hasFailed = thumbnail.unreadable;
      // On a partner the fault may lie with the network.
      if (!hasFailed || !isPartnerMachine()) memory?.set(path, thumbnail);
      setLoaded({ path, maxEdge, thumbnail });
    };
    void scheduleThumbnail(load);
    const stopListening = onHostIsBack(() => hasFailed && scheduleThumbnail(load));
    return () => {
      current = false;
      stopListening();
    };
  }, [path, maxEdge, memory, read]);

  if (!path) return NO_THUMBNAIL;
  if (loaded?.path === path && loaded.maxEdge === maxEdge) return loaded.thumbnail;
  return memory?.get(path) ?? NO_THUMBNAIL;
}

async function readThumbnail(path: string, maxEdge?: number): Promise<Thumbnail> {
  try {
    const src = await invoke("fs:read-data-uri", maxEdge ? { path, maxEdge } : { path });
    return { ...NO_THUMBNAIL, src };
  } catch (error) {
    const missing = isMissingSourceError(error);
    return { src: "", missing, unreadable: !missing };
  }
}
