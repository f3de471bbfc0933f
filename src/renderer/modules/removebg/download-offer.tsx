import { ComponentEmptyState, useComponentDownload } from "@renderer/components/download";
import { Button } from "@renderer/components/ui";
import { openSettings } from "@renderer/stores/ui-store";
import { REMOVEBG_LICENCE_NOTE } from "@shared/constants";

export function DownloadOffer() {
  const { busyKind, progress, download } = useComponentDownload("removebg");
  return (
    <ComponentEmptyState
      pageTitle="一键抠图"
      icon="removebg"
      title="先下载一键抠图组件"
      description="自动识别图案主体并去除背景，可直接导出透明底 PNG。组件下载一次即可离线使用，单张通常要几秒。"
      sizeHint="172MB"
      busy={busyKind !== null}
      progress={progress}
      onDownload={() => download("removebg")}
      footer={
        <>
          <p className="mb-1 break-keep text-warning">{REMOVEBG_LICENCE_NOTE}</p>
          组件较大，下载需要一点时间；也可稍后到
          <Button variant="link" onClick={() => openSettings("ai", "removebg")}>
            设置 → 智能功能
          </Button>
          再下载。
        </>
      }
    />
  );
}
