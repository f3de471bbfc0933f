import { CopyButton, IconButton, Loading } from "@renderer/components/ui";
import type { LabelWithCount } from "@shared/types";
import { clsx } from "clsx";
import { X } from "lucide-react";
import { useLayoutEffect, useRef, useState } from "react";
import type { OnImagesChanged } from "../image-changes";
import { useGalleryStore } from "../store/gallery-store";
import { DetailActions } from "./detail-actions";
import { DetailFacts } from "./detail-facts";
import { DetailHistory } from "./detail-history";
import { DetailLabels } from "./detail-labels";
import { DetailPreview } from "./detail-preview";
import { MetaFields } from "./meta-fields";
import { codeInStore } from "./rules";
import { useImageDetail } from "./use-detail";
import { useDetailWidth } from "./use-detail-width";

interface ImageDetailPanelProps {
  imageId: number;
  libraryLabels: LabelWithCount[];
  onChanged: OnImagesChanged;
  onClose: () => void;
}

/** The column at the right of the page that shows and edits one image. */
export function ImageDetailPanel({ imageId, libraryLabels, onChanged, onClose }: ImageDetailPanelProps) {
  const { widthStyle, startDetailResize } = useDetailWidth();
  const { detail, write } = useImageDetail(imageId, onChanged, onClose);
  // It stays from one image to the next, so that one name can be tried on several.
  const [labelQuery, setLabelQuery] = useState("");
  // The last image stays in sight, whole and under its own code, but takes no input meant for the next.
  const isStale = detail?.id !== imageId;
  const storeId = useGalleryStore(({ nav }) => nav.storeId);
  const code = detail ? codeInStore(detail, storeId) : "";

  // Whoever opens an image by key goes on here. The grid may have hundreds of stops before the column.
  const column = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (document.activeElement?.matches(":focus-visible")) column.current?.focus();
  }, [imageId]);

  return (
    <aside aria-label="图片详情" className="relative flex shrink-0 flex-col border-l" style={widthStyle}>
      <div
        aria-hidden
        title="拖动可调节面板宽度"
        className="group absolute inset-y-0 -left-1 z-10 flex w-2 cursor-col-resize items-center justify-center"
        onPointerDown={startDetailResize}
      >
        <span className="h-10 w-1 rounded-full bg-gray-700 transition-colors group-hover:bg-accent" />
      </div>
      <div
        ref={column}
        tabIndex={-1}
        className="grow scroll-pt-12 overflow-y-scroll focus-visible:-outline-offset-2"
      >
        <header className="sticky top-0 z-5 flex h-12 items-center gap-2 border-b bg-gray-950 pr-2 pl-4">
          <span className="shrink-0 text-xs text-gray-500">货号</span>
          <h2 title={code} className="truncate font-mono font-semibold">
            {code}
          </h2>
          {detail && <CopyButton text={code} label="复制货号（上传平台 / 对账用）" confirmation="已复制" />}
          <IconButton icon={X} label="关闭" className="ml-auto" onClick={onClose} />
        </header>
        {detail ? (
          <div
            key={detail.id}
            inert={isStale}
            // The buttons at the end can be scrolled clear of a toast.
            className={clsx(
              "flex flex-col gap-5 pt-4 pr-1.5 pb-24 pl-4",
              isStale && "opacity-50 transition-opacity delay-200",
            )}
          >
            <DetailPreview detail={detail} code={code} />
            <DetailLabels
              detail={detail}
              libraryLabels={libraryLabels}
              query={labelQuery}
              onQueryChange={setLabelQuery}
              write={write}
            />
            <DetailFacts detail={detail} />
            <MetaFields detail={detail} write={write} />
            <DetailHistory detail={detail} />
            <DetailActions
              detail={detail}
              code={code}
              write={write}
              onDeleted={() => onChanged([detail.id], null)}
            />
          </div>
        ) : (
          <Loading />
        )}
      </div>
    </aside>
  );
}
