import { ComponentEmptyState, useComponentDownload } from "@renderer/components/download";
import { Button } from "@renderer/components/ui";
import { openSettings } from "@renderer/stores/ui-store";

/** Stands in for the page while there is no model to compare with. */
export function ComponentCard() {
  const { busyKind, progress, download } = useComponentDownload("embedding");

  return (
    <ComponentEmptyState
      pageTitle="图片去重"
      icon="dedupe"
      title="先下载图片识别组件"
      description="图片去重靠它「看懂」图案：自动比对新图之间、新图与图库之间的相似度，找出重复或近似款。省电档组件体积小、速度快，下载一次即可离线使用。"
      busy={busyKind === "embedding"}
      progress={progress}
      onDownload={() => download("embedding")}
      footer={
        <>
          也可以
          <Button variant="link" onClick={() => openSettings("ai", "dedupe")}>
            去设置改用云端识别
          </Button>
          （无需下载，按量付费）
        </>
      }
    />
  );
}
