import { useLatest } from "@renderer/lib/hooks/use-latest";
import { attempt } from "@renderer/lib/requests/attempt";
import { invoke } from "@renderer/lib/requests/invoke";
import { toastFailure } from "@renderer/stores/toast-store";
import type { ImageDetail } from "@shared/types";
import { useEffect, useState } from "react";
import type { OnImagesChanged } from "../image-changes";
import { useGalleryStore } from "../store/gallery-store";

/** Sends a change of the image and shows its outcome. Answers false after a failure, which it reports. */
export type Write = (request: () => Promise<unknown>) => Promise<boolean>;

/** `detail` is the last answer, and so still the previous image's while a new one loads. */
export function useImageDetail(imageId: number, onChanged: OnImagesChanged, onClose: () => void) {
  const [detail, setDetail] = useState<ImageDetail>();
  const latest = useLatest({ imageId, onChanged, onClose });
  // The batch actions beside the column change the open image too.
  const version = useGalleryStore((state) => state.version);

  useEffect(() => {
    let isNewest = true;
    invoke("images:detail", { id: imageId }).then(
      (loaded) => isNewest && setDetail(loaded),
      (error) => {
        if (!isNewest) return;
        toastFailure(error);
        latest.current.onClose();
      },
    );
    return () => {
      isNewest = false;
    };
  }, [imageId, version, latest]);

  const write: Write = (request) =>
    attempt(async () => {
      await request();
      if (!detail) return;
      const changed = await invoke("images:detail", { id: detail.id });
      if (changed.id === latest.current.imageId) setDetail(changed);
      const { id, fileHash, thumbPath, width, height, vectorStatus, unavailable } = changed;
      latest.current.onChanged([id], { fileHash, thumbPath, width, height, vectorStatus, unavailable });
    });

  return { detail, write };
}
