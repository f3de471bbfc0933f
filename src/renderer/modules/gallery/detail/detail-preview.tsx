import { Picture, PictureViewer } from "@renderer/components/pictures";
import { Button } from "@renderer/components/ui";
import { toGravomiFileUrl } from "@renderer/lib/pictures/file-url";
import type { ImageDetail } from "@shared/types";
import { useState } from "react";
import { versionOf } from "../grid/rules";
import { describeFormat } from "./rules";

/** Shows the proxy. The archived file may be huge, and is decoded only when the user asks for it. */
export function DetailPreview({ detail, code }: { detail: ImageDetail; code: string }) {
  const [isFullSize, setFullSize] = useState(false);
  const [isViewerOpen, setViewerOpen] = useState(false);

  return (
    <section>
      <button
        type="button"
        aria-label="放大查看"
        title="点击放大查看"
        className="block w-full cursor-zoom-in! rounded-lg"
        onClick={() => setViewerOpen(true)}
      >
        <Picture src={sourceOf(detail, isFullSize)} alt={detail.name} className="h-75 rounded-lg" />
      </button>
      <div className="mt-1.5 flex justify-between text-xs text-gray-500">
        {isFullSize || !detail.proxyPath ? "当前：原图" : "当前：代理图（点图可放大）"}
        {detail.proxyPath && (
          <Button data-repeats variant="link" onClick={() => setFullSize(!isFullSize)}>
            {isFullSize ? "返回代理图" : "查看原图"}
          </Button>
        )}
      </div>
      {isViewerOpen && (
        <FullScreenView
          detail={detail}
          code={code}
          startsFullSize={isFullSize}
          onClose={() => setViewerOpen(false)}
        />
      )}
    </section>
  );
}

interface FullScreenViewProps {
  detail: ImageDetail;
  code: string;
  startsFullSize: boolean;
  onClose: () => void;
}

function FullScreenView({ detail, code, startsFullSize, onClose }: FullScreenViewProps) {
  const [isFullSize, setFullSize] = useState(startsFullSize);
  const toggle = (
    <Button data-repeats size="sm" onClick={() => setFullSize(!isFullSize)}>
      {isFullSize ? "切回代理图" : "查看原图"}
    </Button>
  );

  return (
    <PictureViewer
      title={code}
      note={describeFormat(detail)}
      actions={detail.proxyPath && toggle}
      onClose={onClose}
    >
      <Picture src={sourceOf(detail, isFullSize)} alt={detail.name} className="stage size-full rounded-lg" />
    </PictureViewer>
  );
}

function sourceOf(detail: ImageDetail, isFullSize: boolean): string {
  return toGravomiFileUrl((!isFullSize && detail.proxyPath) || detail.absolutePath, versionOf(detail));
}
