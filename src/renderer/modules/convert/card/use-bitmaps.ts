// The pictures of a board. They are decoded off the page's thread, and kept no larger than they are shown.

import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import type { BoardItem, ClipTemplate } from "@shared/types";
import { useEffect, useState } from "react";
import type { BoardLayout } from "./geometry";

const OVERLAY_EDGE_PX = 1024;

/** The previous bitmap stays until the next has arrived. */
export function useProxyBitmap(item: BoardItem, layout: BoardLayout) {
  const [bitmap, setBitmap] = useState<ImageBitmap>();
  const [hasFailed, setFailed] = useState(false);
  const [tries, setTries] = useState(0);
  const url = toGravomiFileUrl(item.proxyPath);
  const widthPx = Math.ceil(item.proxyWidth * neededDetail(item, layout));

  useEffect(() => {
    const request = new AbortController();
    setFailed(false);
    loadBitmap(url, widthPx, request.signal).then(
      (loaded) => inOwnFrame(() => setBitmap(loaded), request.signal),
      () => {
        if (request.signal.aborted) return;
        console.error(`[convert] 画板图片加载失败: ${url}`);
        setFailed(true);
      },
    );
    return () => request.abort();
  }, [url, widthPx, tries]);

  return { bitmap, hasFailed, retry: () => setTries(tries + 1) };
}

let lastFrame = Promise.resolve();

/** Making a canvas takes some milliseconds, and a whole row of them at once would make scrolling stutter. */
function inOwnFrame(show: () => void, signal: AbortSignal): void {
  lastFrame = lastFrame.then(async () => {
    if (signal.aborted) return;
    show();
    await new Promise(requestAnimationFrame);
  });
}

/** 1, 1/2, 1/4 and so on, so that scaling a board loads its picture again only now and then. */
function neededDetail({ scaleX, scaleY }: BoardItem, { cropScale }: BoardLayout): number {
  const shownAt = Math.max(scaleX, scaleY) * cropScale * window.devicePixelRatio;
  return Math.min(1, 2 ** Math.ceil(Math.log2(shownAt)));
}

/** By path. Many boards share a template, and its overlay is as large as the print. */
const overlayImageCache = new Map<string, Promise<ImageBitmap>>();

/** Without a template, or with one whose overlay cannot be read, there is none. */
export function useOverlayBitmap(template: ClipTemplate | undefined): ImageBitmap | undefined {
  const [loaded, setLoaded] = useState<{ template: ClipTemplate; bitmap: ImageBitmap }>();

  useEffect(() => {
    if (!template) return;
    let isWanted = true;
    loadOverlay(template).then(
      (bitmap) => isWanted && setLoaded({ template, bitmap }),
      () => overlayImageCache.delete(template.overlayPath),
    );
    return () => {
      isWanted = false;
    };
  }, [template]);

  return loaded?.template === template ? loaded?.bitmap : undefined;
}

function loadOverlay({ overlayPath, width, height }: ClipTemplate): Promise<ImageBitmap> {
  const widthPx = Math.ceil(width * Math.min(1, OVERLAY_EDGE_PX / Math.max(width, height)));
  const overlay = overlayImageCache.get(overlayPath) ?? loadBitmap(toGravomiFileUrl(overlayPath), widthPx);
  overlayImageCache.set(overlayPath, overlay);
  return overlay;
}

async function loadBitmap(url: string, resizeWidth: number, signal?: AbortSignal): Promise<ImageBitmap> {
  const response = await fetch(url, { signal });
  return createImageBitmap(await response.blob(), { resizeWidth, resizeQuality: "medium" });
}
