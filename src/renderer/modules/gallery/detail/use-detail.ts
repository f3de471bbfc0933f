import { useLatest } from "@renderer/lib/hooks/use-latest";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { useQuery } from "@renderer/lib/requests/use-query";
import { toastFailure } from "@renderer/stores/toast-store";
import { useCallback } from "react";
import type { OnImagesChanged } from "../image-changes";
import { useGalleryStore } from "../store/gallery-store";

/** Sends a change of the image and shows its outcome. Answers false after a failure, which it reports. */
export type Write = (request: () => Promise<unknown>) => Promise<boolean>;

/** `detail` is the last answer, and so still the previous image's while a new one loads. */
export function useImageDetail(imageId: number, onChanged: OnImagesChanged, onClose: () => void) {
  const request = useCallback(() => invoke("images:detail", { id: imageId }), [imageId]);
  const { data: detail, reload } = useQuery(request, {
    // The batch actions beside the column change the open image too.
    revision: useGalleryStore((state) => state.version),
    keepsLast: true,
    onError(error) {
      toastFailure(error);
      onClose();
    },
  });
  const latestOnChanged = useLatest(onChanged);

  const write: Write = (request) =>
    attempt(async () => {
      await request();
      if (!detail) return;
      const open = await reload();
      // Another image may have been opened meanwhile.
      const changed = open?.id === detail.id ? open : await invoke("images:detail", { id: detail.id });
      const { id, fileHash, thumbPath, width, height, vectorStatus, unavailable } = changed;
      latestOnChanged.current([id], { fileHash, thumbPath, width, height, vectorStatus, unavailable });
    });

  return { detail, write };
}
