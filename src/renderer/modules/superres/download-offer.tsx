/*
 * Stands in for the upscaling page while the capability is not available, and offers either the
 * component download or the way to the cloud settings.
 */
import { ComponentEmptyState, useComponentDownload } from "@renderer/components/download";
import { Button } from "@renderer/components/ui";
import { openSettings } from "@renderer/stores/ui-store";

export function DownloadOffer() {
  // Any kind other than null counts as busy, not just this page's own component.
  const { busyKind, progress, download } = useComponentDownload("superres");
  return (
    <ComponentEmptyState
      pageTitle="高清放大"
      icon="superres"
      title="先下载放大组件"
      description="把模糊的小图放大 2 / 3 / 4 倍并智能补细节。组件下载一次即可离线使用，处理在本机后台进行。"
      sizeHint="64MB"
      busy={busyKind !== null}
      progress={progress}
      onDownload={() => download("superres")}
      footer={
        <>
          不想下载？也可以
          <Button variant="link" onClick={() => openSettings("ai", "superres")}>
            去设置配置云端放大
          </Button>
          （按量付费）
        </>
      }
    />
  );
}
