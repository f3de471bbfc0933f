import { Picture, PictureTile } from "@renderer/components/pictures";
import { usePageVisible } from "@renderer/lib/navigation/page-visibility";
import { scheduleThumbnail } from "@renderer/lib/pictures/thumbnails";
import { invoke } from "@renderer/lib/requests/invoke";
import { memo, useEffect } from "react";
import { type CutoutResult, normalizeTune } from "./rules";
import type { UpdateResult } from "./use-results";

export const CAPTION_HEIGHT_PX = 30;
const CARD_PREVIEW_EDGE = 256;

interface ResultCardProps {
  result: CutoutResult;
  onUpdate: UpdateResult;
  onOpen: (result: CutoutResult) => void;
}

export const ResultCard = memo(function ResultCard({ result, onUpdate, onOpen }: ResultCardProps) {
  useCardPreview(result, onUpdate);
  const { file, outputName, preview } = result;
  return (
    <PictureTile
      label={outputName}
      title={`${file} → ${outputName}（点开再调）`}
      picture={<Picture src={preview} placeholder="预览生成中…" className="size-full" />}
      onClick={() => onOpen(result)}
    >
      <p className="truncate">{outputName}</p>
    </PictureTile>
  );
});

/** Asked for only while the card can be seen: the queue is shared with the thumbnails of every other page. */
function useCardPreview({ srcPath, maskIndex, choice, preview }: CutoutResult, onUpdate: UpdateResult): void {
  const isWanted = usePageVisible() && !preview;

  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    scheduleThumbnail(async () => {
      if (!isCurrent) return;
      const request = { srcPath, maskIndex, tune: normalizeTune(choice), maxEdge: CARD_PREVIEW_EDGE };
      const preview = await invoke("removebg:retune-preview", request);
      if (isCurrent) onUpdate(maskIndex, { preview });
    }).catch((error) => console.warn("[removebg] 预览生成失败", srcPath, error));
    return () => {
      isCurrent = false;
    };
  }, [isWanted, srcPath, maskIndex, choice, onUpdate]);
}
